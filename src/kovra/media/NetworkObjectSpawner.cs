using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Network;

/// <summary>Lets a client ask for one of the room's templates by name: confetti, or a drawn line. The server owns what it makes.</summary>
public sealed partial class NetworkObjectSpawner : BoundedComponent
{
    /// <summary>
    /// A long stroke counts once for each so many points, or for each piece of this size that it covers, whichever is more. An honest
    /// one of 1000 points covers less than a square metre.
    /// </summary>
    public const int PointsPerThing = 200;
    public const float SquareMetresPerThing = 0.2f;

    public const int ThingsAtOnce = 30, ThingsPerSecond = 5, ThingsPerGuest = 400, ThingsPerRoom = 1000;

    /// <summary>A little more than the cooldown of an honest client allows, whose requests may arrive bunched.</summary>
    public const int BlastsAtOnce = 2, SecondsPerBlast = 3;

    private const string NotConnected = "❌ NetworkObjectSpawner: Not connected to network.";
    private const string AdminsOnly = "[NetworkObjectSpawner] Spawning is restricted to admins in this room.";

    [OpenToPacks] public List<Template?> spawnableTemplates = [];

    private readonly GuestAllowance _thingRate = new(ThingsAtOnce, ThingsPerSecond);
    private readonly GuestAllowance _blastRate = new(BlastsAtOnce, 1.0 / SecondsPerBlast);
    private readonly SpawnQuota _things = new(ThingsPerGuest, ThingsPerRoom);

    public static NetworkObjectSpawner? Instance => SceneSingleton.Get<NetworkObjectSpawner>() ?? Search.First<NetworkObjectSpawner>();

    [Command(FromAnyone = true)] public partial void CmdSpawnObject(string? templateName, Vector3 position, Quaternion rotation);

    [Command(FromAnyone = true)]
    public partial void CmdSpawnDrawLine(
        string? templateName, Vector3 position, Quaternion rotation, Vector3[]? linePoints, float lineWidth);

    public void SpawnObject(string templateName, Vector3 position, Quaternion rotation)
    {
        var isConfetti = RoomPermissionHelper.IsConfettiTemplate(templateName);
        if (!NetworkClient.Active) Log.Warning(NotConnected);
        else if (isConfetti && !RoomPermissionHelper.LocalUserCanUseConfetti())
            Log.Warning("[NetworkObjectSpawner] Confetti is disabled in this room.");
        else if (!isConfetti && !RoomPermissionHelper.LocalUserCanSpawnContent()) Log.Warning(AdminsOnly);
        else if (!IsClient) Log.Error("❌ NetworkObjectSpawner has no network id. Put it into the scene, or let the server spawn it.");
        else CmdSpawnObject(templateName, position, rotation);
    }

    /// <param name="linePoints">In the world.</param>
    public void SpawnDrawLine(string templateName, Vector3 position, Quaternion rotation, Vector3[] linePoints, float lineWidth)
    {
        if (!NetworkClient.Active) Log.Warning(NotConnected);
        else if (!RoomPermissionHelper.LocalUserCanSpawnContent()) Log.Warning(AdminsOnly);
        else if (!IsClient) Log.Error("❌ NetworkObjectSpawner: Object has no NetID!");
        // The server closes a connection that sends a NaN.
        else CmdSpawnDrawLine(templateName, position, rotation, linePoints, float.IsFinite(lineWidth) ? lineWidth : 0);
    }

    /// <summary>What <see cref="CmdSpawnObject"/> does, with all its checks, for a request that came by another command.</summary>
    public void ServerSpawnObject(NetworkConnection? sender, string? templateName, Vector3 position, Quaternion rotation)
    {
        if (!NetworkServer.RunsFor(typeof(NetworkObjectSpawner))) return;
        var isConfetti = RoomPermissionHelper.IsConfettiTemplate(templateName);
        var hasRight = isConfetti
            ? RoomPermissionHelper.ServerConnectionCanUseConfetti(sender)
            : RoomPermissionHelper.ServerConnectionCanSpawnContent(sender);
        if (!hasRight || FindTemplate(templateName) is not { } template || !SpawnPlace.IsSound(sender, position, rotation)) return;
        if (isConfetti ? !_blastRate.TryTake(sender) : !Admits(sender, _thingRate, _things)) return;

        var thing = template.Instantiate(position, rotation);
        // Confetti leaves by itself.
        if (!isConfetti) _things.Add(thing, sender);
        NetworkServer.Spawn(thing);
        Log.Info($"✨ NetworkObjectSpawner: Spawning {templateName}");
    }

    protected override void OnCreated()
    {
        if (!SceneSingleton.Register(this)) return;
        foreach (var template in spawnableTemplates.OfType<Template>()) NetworkClient.RegisterTemplate(template);
    }

    private void RunCmdSpawnObject(string? templateName, Vector3 position, Quaternion rotation) =>
        ServerSpawnObject(Sender, templateName, position, rotation);

    private void RunCmdSpawnDrawLine(string? templateName, Vector3 position, Quaternion rotation, Vector3[]? linePoints, float lineWidth)
    {
        var points = linePoints ?? [];
        if (!RoomPermissionHelper.ServerConnectionCanSpawnContent(Sender) || FindTemplate(templateName) is not { } template) return;
        if (!SpawnPlace.IsSound(Sender, position, rotation) || !NeworkDrawLine.IsSound(position, points, lineWidth)) return;
        var area = NeworkDrawLine.AreaOf(points, lineWidth);
        var cost = Math.Max(1, Math.Max(points.Length / (float)PointsPerThing, area / SquareMetresPerThing));
        if (!Admits(Sender, _thingRate, _things, cost)) return;

        var thing = template.Instantiate(position, rotation);
        var line = thing.Find<NeworkDrawLine>();
        if (line == null && RoomPermissionHelper.IsConfettiTemplate(templateName))
        {
            // Else this command would be a way round the room's confetti switch and the cooldown.
            thing.DestroyNow();
            return;
        }
        _things.Add(thing, Sender, cost);
        NetworkServer.Spawn(thing);
        line?.ServerInitializeLine(points, lineWidth);
        Log.Info($"✨ NetworkObjectSpawner: Spawned DrawLine '{templateName}' with {points.Length} points");
    }

    private Template? FindTemplate(string? name)
    {
        var template = spawnableTemplates.Find(one => one != null && one.Plan.Name == name);
        if (template == null) Log.Error($"❌ NetworkObjectSpawner: The template '{PeerText.OneLine(name)}' is not in the registered list.");
        return template;
    }
}
