-- Comes with the patch: the login scene greets the player.
HotfixMain = {}

function HotfixMain.Start()
  client.replace("LoginScene.OnStart", function(original)
    original()
    client.set("Background/Greeting", "TextWidget", "text", client.text("Loginlang|FirstStartTitle"))
  end)
end

function HotfixMain.Stop()
  client.restore("LoginScene.OnStart")
end
