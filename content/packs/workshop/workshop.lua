-- The Workshop teaches how to start a generator.
--
-- The server watches the machine and tells how many tasks are done. Every client shows it: on the list, at
-- the generator and by a voice. All words stand in the scene, where they are translated.

local fuelTap = 0          -- how far it is open, from 0 to 1
local oilAnswer = ""       -- "yes" or "no"
local isRunning = false

local function isIn(place) return Find(place):GetComp("XRSnapZone").isOccupied end

-- Each task knows when it is done. The arrow points to its part, and to its place once somebody has the part.
local tasks = {
  { part = "Fuel can", place = "Fuel place", isDone = function() return isIn("Fuel place") end },
  { part = "Spark plug", place = "Plug place", isDone = function() return isIn("Plug place") end },
  { place = "Needle", isDone = function() return fuelTap > 0.55 and fuelTap < 0.8 end },
  { place = "Oil glass", isDone = function() return oilAnswer == "yes" end },
  { place = "Start", isDone = function() return isRunning end },
}

----------------------------------------------------------------- on the server

local told = -1

local function countDone()
  for number, task in ipairs(tasks) do
    if not task.isDone() then return number - 1 end
  end
  return #tasks
end

-- Things can also come undone: without its plug, the engine stops.
local function watch()
  local count = countDone()
  if count == told then return end
  told = count
  isRunning = count == #tasks
  CmdTellAll()
end

function CmdTellAll()
  Network:SendRpc("ShowTap", fuelTap)
  Network:SendRpc("ShowTasks", countDone(), oilAnswer)
end

function CmdTurnTap(to)
  if type(to) ~= "number" or not (to >= 0 and to <= 1) then return end   -- any guest can send anything
  fuelTap = to
  Network:SendRpc("ShowTap", to)
end

function CmdAnswer(isYes)
  oilAnswer = isYes and "yes" or "no"
  CmdTellAll()
end

function CmdStart()
  local count = countDone()
  if count == #tasks - 1 then isRunning = true
  elseif count < #tasks then Network:SendRpc("ShowMissing", count + 1) end
end

function CmdServerRandomizeRoom()   -- the host has reset the room
  fuelTap, oilAnswer, isRunning = 0, "", false
  CmdTellAll()
end

---------------------------------------------------------------- on every client

-- The panel and the clipboard copy the texts of the board.
local board = Find("Board"):FindChild("Sheet/Contents")
local panel = Find("Task list"):FindChild("Places/Place/Panel/ManualContents")
local clipboard = Find("ClipBoard"):FindChild("Sheet/ManualContents")
local numbers = {}                    -- of the tasks, in the digits of the language
local done = nil                      -- nothing is known yet
local shownTap = 0
local missing = Find("Start"):FindChild("Missing")
local missingUntil = 0

local function write(row, mark, r, g, b)
  for _, label in ipairs { row:FindChild("Mark"), row:FindChild("Words") } do label:SetTextColor(r, g, b) end
  row:FindChild("Mark").text = mark
end

local function switch(on)
  local generator = Find("Generator")
  if on then generator:Play() Find("Smoke"):PlayFX() else generator:Stop() Find("Smoke"):StopFX() end
end

-- Any guest can call these on the server, too, so they change nothing there that counts.

function ShowTasks(count, answer)
  for number = 1, #tasks do
    local row = board:FindChild("Task " .. number)
    numbers[number] = numbers[number] or row:FindChild("Mark").text
    if number <= count then write(row, "✓", 0.18, 0.55, 0.36)
    elseif number == count + 1 then write(row, numbers[number], 0.11, 0.14, 0.25)
    else write(row, numbers[number], 0.54, 0.56, 0.64) end
  end
  local hint = count == 3 and answer == "no" and "Look again" or "Hint " .. count + 1
  board:FindChild("Hint").text = Find(hint).text
  for _, list in ipairs { board, panel, clipboard } do list:FindChild("Answers").active = count == 3 end

  if count == done then return end
  missingUntil = 0
  TutorialVoices:Stop()               -- or a welcome would go on with a task that is done by now
  if done then TutorialVoices:Play(count + 1) else TutorialVoices:PlayWelcomeThenTask(count + 1) end
  if done == #tasks or count == #tasks then switch(count == #tasks) end
  done = count
end

function ShowTap(to)
  shownTap = to
  Find("Needle"):SetLocalRot(0, 0, 120 - 240 * to)
  Find("Knob"):GetComp("XRZelkaKnob"):Call("ShowValue", to)
end

function ShowMissing(task)
  missing:FindChild("Words").text = Find("Missing " .. task).text
  missingUntil = Time.time + 5
end

local function point(arrow)
  local task = tasks[done + 1]
  arrow.active = task ~= nil
  if not task then return end
  local isCarried = task.part and Find(task.part):GetComp("NetworkGrabbableObject").isTaken
  local target = Find(task.part and not isCarried and task.part or task.place)
  arrow:SetPos(target.x, target.y + 0.35 + 0.06 * Sin(Time.time * 4), target.z)
end

-- The strings of bulbs light up one after the other, and go out together with the engine.
local glow = 0
local function light()
  glow = MoveTowards(glow, done == #tasks and 3 or 0, Time.deltaTime * 1.5)
  for number = 1, 3 do
    local level = Clamp01(glow - number + 1)
    Find("Bulbs " .. number):SetColor(Lerp(0.42, 1.5, level), Lerp(0.4, 1.25, level), Lerp(0.38, 0.8, level))
  end
  Find("Glow").brightness = glow
end

------------------------------------------------------------------------- both

function Start()
  if not Network.isClient then return end
  Find("Less"):OnClick(function() Network:SendCmd("CmdTurnTap", Max(0, shownTap - 0.1)) end)
  Find("More"):OnClick(function() Network:SendCmd("CmdTurnTap", Min(1, shownTap + 0.1)) end)
  Find("Knob"):AddListener("XRZelkaKnob", "onValueChange", function(to) Network:SendCmd("CmdTurnTap", to) end)
  Find("Start"):OnClick(function() Network:SendCmd("CmdStart") end)
  for _, list in ipairs { board, panel, clipboard } do
    list:FindChild("Answers/YesButton"):OnClick(function() Network:SendCmd("CmdAnswer", true) end)
    list:FindChild("Answers/NoButton"):OnClick(function() Network:SendCmd("CmdAnswer", false) end)
  end
end

local isIn = false

function Update()
  if Network.isClient and not isIn then Network:SendCmd("CmdTellAll") end   -- for who comes late, or back after a lost connection
  isIn = Network.isClient
  if Network.isServer then watch() end
  if not Network.isClient or not done then return end
  missing.active = Time.time < missingUntil
  point(Find("Arrow"))
  light()
  if done == #tasks then Find("Flywheel"):Spin(0, 0, -500 * Time.deltaTime) end
end
