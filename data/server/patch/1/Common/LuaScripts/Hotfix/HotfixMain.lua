-- Comes with the patch: the login scene tells the version of the patch, too.
HotfixMain = {}

function HotfixMain.Start()
  client.replace("LoginScene.OnStart", function(original)
    original()
    client.set("Login/Version", "TextWidget", "text", "1028, patch 1")
  end)
end

function HotfixMain.Stop()
  client.restore("LoginScene.OnStart")
end
