-- The first script that runs, once for each login. What all scripts share can stand here.
client.log("scripts are ready")
