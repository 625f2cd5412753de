-- Replaces operations of the client while it runs: a patch can bring another version of this file.
HotfixMain = {}

function HotfixMain.Start() end

function HotfixMain.Stop() end
