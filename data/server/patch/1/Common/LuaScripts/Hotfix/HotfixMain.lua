-- Comes with the patch. The title of the login scene gets a second line that tells so.
HotfixMain = {}

function HotfixMain.Start()
  client.replace("LoginTitle.OnStart", function(original)
    original()
    client.set("Login/Subtitle", "TextWidget", "text", "Patch 1")
  end)
end

function HotfixMain.Stop()
  client.restore("LoginTitle.OnStart")
end
