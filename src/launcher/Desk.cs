using System.Diagnostics;
using System.Runtime.InteropServices;

namespace Kovra.Launcher;

/// <summary>Kovra for a person at this machine. Words for them go to standard error, because the output may belong to a pilot.</summary>
public static class Desk
{
    private static string Folder => Directory.CreateDirectory(Path.Combine(Programs.BuildFolder, "run")).FullName;

    /// <summary>Where further windows read how to find the servers of the first.</summary>
    private static string AddressFile => Path.Combine(Folder, "addresses.txt");

    /// <summary>Whoever chooses a display or steers the client by its pilot has no use for the tour.</summary>
    private static bool NobodyIsThere => VirtualScreen.IsNeeded && !IsSet("KOVRA_DISPLAY") && !IsSet("KOVRA_PILOT");

    /// <param name="device">The kind that the window plays; without one, what the environment says.</param>
    public static int Start(string? device = null)
    {
        if (NobodyIsThere)
        {
            Say("This machine has no display, so two demo people walk the main road for you; \"./run tour\" shows all the rest.");
            Say("To steer Kovra yourself here, see docs/pilot.md: KOVRA_PILOT=1 ./run");
            return Programs.WithContent(() => Tour.Take("lobby", "atrium"));
        }
        using var claim = Claim("servers");
        if (claim == null) return Join(device);

        File.Delete(AddressFile); // Of the last servers. Nobody can join before the new ones are up.
        return Programs.WithContent(() => OpenWithServers(device));
    }

    public static int Join(string? device = null)
    {
        var addresses = FindServers();
        foreach (var person in (DemoPerson[])[DemoPerson.Jonas, DemoPerson.Sara, DemoPerson.David])
        {
            using var claim = Claim(person.Name);
            if (claim != null) return JoinAs(person, WithDevice(addresses, device));
        }
        throw new LaunchException("Three windows have joined already, which is the most. Close one of them first.");
    }

    /// <summary>The launch settings that lead to the servers of the window that was opened first.</summary>
    internal static Dictionary<string, string> FindServers()
    {
        using (var claim = Claim("servers"))
            if (claim != null) throw new LaunchException("Kovra is not open. Start it with \"./run\" first.");
        if (!File.Exists(AddressFile)) throw new LaunchException("Kovra is still starting. Try again in a moment.");
        return File.ReadLines(AddressFile).Select(line => line.Split('=', 2)).ToDictionary(pair => pair[0], pair => pair[1]);
    }

    /// <summary>Takes an author straight into their room. Without a display they get a picture of it.</summary>
    public static int Try(string room)
    {
        var folder = Path.Combine(Programs.BuildFolder, "try");
        if (Directory.Exists(folder)) Directory.Delete(folder, recursive: true);
        using var servers = new Servers(folder, throwaway: true, roomOnTrial: room);
        var settings = new Dictionary<string, string>(servers.Addresses) { ["KOVRA_DATA_FOLDER"] = Path.Combine(folder, "client") };
        if (VirtualScreen.IsNeeded) settings["KOVRA_DISPLAY"] = "Offscreen";
        using var author = new Visitor(DemoPerson.Mina, folder, settings);
        EnterRoomOnTrial(servers, author);
        if (!VirtualScreen.IsNeeded) return author.Process.WaitForEnd();
        author.Wait(5); // For the light of the room, and eyes that get used to it.
        Say($"This machine has no display. What you would see: {author.SavePicture(Path.Combine(folder, "arrival.png"))}");
        return 0;
    }

    /// <summary>It takes the place of the Atrium. If it cannot be opened, this ends at once with the reason.</summary>
    internal static void EnterRoomOnTrial(Servers servers, Visitor visitor)
    {
        visitor.SignIn();
        visitor.OpenSpaces();
        servers.Rooms.OfSpace(DemoSpace.Atrium).Open();
        visitor.GoTo(DemoSpace.Atrium);
    }

    /// <summary>With data of its own, so that it opens beside Kovra.</summary>
    public static int OpenGallery() => OpenWindow("gallery", new()
    {
        ["KOVRA_SCENE"] = "Gallery",
        ["KOVRA_DATA_FOLDER"] = Path.Combine(Folder, "gallery"),
    });

    /// <summary>Until it is closed. Its log would bury the demo accounts in the terminal, so it goes to a file.</summary>
    public static int OpenWindow(string name, Dictionary<string, string> settings)
    {
        // Ctrl+C reaches the client as well, which ends in good order; the servers follow.
        using var interrupt = PosixSignalRegistration.Create(PosixSignal.SIGINT, request => request.Cancel = true);
        if (IsSet("KOVRA_PILOT")) return OpenForPilot(settings);

        settings["KOVRA_PILOT"] = "1"; // Nobody steers it, but so it ends with its input, also when the launcher is killed.
        using var client = new Child(name, Folder, Programs.Command(Programs.Client, [], settings));
        using var terminate = PosixSignalRegistration.Create(PosixSignal.SIGTERM, _ => client.Kill());
        return client.WaitForEnd() == 0 ? 0 : throw client.Failure("has ended with an error");
    }

    /// <summary>Input and output are the client's own.</summary>
    private static int OpenForPilot(Dictionary<string, string> settings)
    {
        if (VirtualScreen.IsNeeded && !IsSet("KOVRA_DISPLAY")) settings["KOVRA_DISPLAY"] = "Offscreen";
        using var client = Process.Start(Programs.Command(Programs.Client, [], settings))!;
        client.WaitForExit();
        return client.ExitCode;
    }

    private static int OpenWithServers(string? device)
    {
        using var servers = new Servers(Folder, throwaway: false);
        File.WriteAllLines(AddressFile, servers.Addresses.Select(address => $"{address.Key}={address.Value}"));
        Say($"\n{servers.Accounts}\n\n\"./run --join\" in another terminal opens a second window. All logs are in {Folder}.\n");
        return OpenWindow("client", WithDevice(new(servers.Addresses), device));
    }

    private static int JoinAs(DemoPerson person, Dictionary<string, string> settings)
    {
        settings["KOVRA_DATA_FOLDER"] = Path.Combine(Folder, person.Name.ToLowerInvariant());
        if (IsSet("KOVRA_PILOT")) return OpenForPilot(settings); // Whoever steers it signs in as well.
        using var visitor = new Visitor(person, Folder, settings);
        visitor.SignIn();
        Say($"Enter {person.MeetsIn} in both windows to meet.");
        return visitor.Process.WaitForEnd();
    }

    private static Dictionary<string, string> WithDevice(Dictionary<string, string> settings, string? device)
    {
        if (device != null) settings["KOVRA_DEVICE"] = device;
        return settings;
    }

    /// <summary>None while another launcher holds it. The system lets go when that ends, however it ends.</summary>
    private static FileStream? Claim(string what)
    {
        var path = Path.Combine(Folder, $"{what.ToLowerInvariant()}.lock");
        try { return new FileStream(path, FileMode.OpenOrCreate, FileAccess.Write, FileShare.None); }
        catch (IOException) { return null; }
    }

    private static bool IsSet(string variable) => !string.IsNullOrEmpty(Environment.GetEnvironmentVariable(variable));

    private static void Say(string text) => Console.Error.WriteLine(text);
}
