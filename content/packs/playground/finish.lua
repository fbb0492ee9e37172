-- Whoever gets over the whole obstacle course is showered with confetti, which everybody sees and hears.

local underWay = {}                   -- on the server: who has set out and not fallen, by the number of their player

local function whenAt(place, act)
  Find(place):OnEnter(function(other)
    if Network.isServer and other:Has("NetworkBasePlayer") then act(other:GetComp("NetworkObject").networkId) end
  end)
end

whenAt("First deck", function(player) underWay[player] = true end)
whenAt("Below the decks", function(player) underWay[player] = nil end)

whenAt("Last deck", function(player)
  if underWay[player] then Network:SendRpc("ShowFinish") end
  underWay[player] = nil
end)

function ShowFinish()                 -- on every client
  for _, side in ipairs { "Left confetti", "Right confetti" } do
    Find(side):Play()
    Find(side):FindChild("Paper"):PlayFX()
  end
end
