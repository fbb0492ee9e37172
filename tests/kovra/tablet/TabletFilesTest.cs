/*
 * Checks how files are sorted, listed and put into the room from the tablet. Two theories call the
 * classification helpers directly; the other tests run a TabletRoom whose Files and FilesStatus
 * play the backend's list and its health. A person opens the files page or a file, the test waits
 * until a message or a row appears, and then compares texts or positions. Lists are compared
 * through ListedFor, which reads the rows as the tablet has them.
 */
using System.Numerics;
using Kovra.API;
using Kovra.API.Models;
using Kovra.Engine;
using Kovra.Network;
using Kovra.UI;

namespace Kovra.Tests.Tablets;

public sealed class TabletFilesTest
{
    /// <summary>
    /// A telling type wins even against the address, as with "image" and talk.mp4. A type that says
    /// nothing leaves the choice to the ending of the address in any case of letters. The name
    /// alone does not decide: Agenda.pdf without type or address stays in All.
    /// </summary>
    [Theory]
    [InlineData("video/x-matroska", "Talk", "https://files.example/1", FileCategory.Videos)]
    [InlineData("application/octet-stream", "Chair", "https://files.example/CHAIR.GLB", FileCategory.Models)]
    [InlineData("image", "Talk", "https://files.example/talk.mp4", FileCategory.Images)]
    [InlineData(null, "Agenda.pdf", "", FileCategory.All)]
    [InlineData(null, null, null, FileCategory.All)]
    public void The_type_of_a_file_counts_first_and_then_its_address(string? type, string? name, string? url, FileCategory expected) =>
        Assert.Equal(expected, FileDataManager.GetFileCategory(new FileData { type = type, name = name, url = url }));

    /// <summary>
    /// An ending counts only if it is a known model format: "Chair 2.0" ends in ".0", so the
    /// address decides and gives ".obj". The result is in lower case, and without name and address
    /// it is ".glb".
    /// </summary>
    [Theory]
    [InlineData("Chair.OBJ", "https://files.example/chair.fbx", ".obj")]
    [InlineData("Chair", "https://files.example/CHAIR.FBX", ".fbx")]
    [InlineData("Chair 2.0", "https://files.example/7.obj", ".obj")]
    [InlineData(null, null, ".glb")]
    public void The_format_of_a_model_is_in_its_name_or_else_its_address(string? name, string? url, string expected) =>
        Assert.Equal(expected, TabletFileOpener.ModelExtensionOf(new FileData { name = name, url = url }));

    /// <summary>
    /// A request of the first user is still under way when the user changes, and its answer may not
    /// fill the list of the next one. The change happens by logging out or by replacing an expired
    /// session without a logout.
    /// </summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void The_next_user_of_a_device_finds_no_files_of_the_one_before(bool signInHasExpired)
    {
        using var place = new TabletRoom();
        var mina = place.Enter();
        place.OpenFiles(mina);
        mina.Press("Videos");
        Assert.True(mina.Reads("Balloons.mp4"));
        // Loading starts before the user changes, within the same step, and the task is returned
        // unawaited. The other order would test an ordinary load instead of a late answer.
        var lateAnswer = mina.Do(() =>
        {
            var load = FileDataManager.Instance.LoadFilesAsync();
            if (!signInHasExpired) KovraApiManager.Instance.Logout();
            else
            {
                ClientSessionManager.RemoveCurrentUser();
                KovraApiManager.Instance.CurrentUser = new User { token = "Jonas" };
            }
            return load;
        });
        place.Room.Await(() => lateAnswer.IsCompleted);
        mina.Press("Images");
        Assert.True(mina.Reads("No files here"));
    }

    /// <summary>
    /// Each row gives the file, the line shown at once and the line that replaces it. Only the
    /// person who opened the file reads the outcome on the tablet.
    /// </summary>
    [Theory]
    [InlineData("Mina.glb", "Loading the model…", "It is in the room, in front of you.")]
    [InlineData("Sail.obj", "Loading the model…", ModelErrors.Grey)]
    [InlineData("Valley.jpg", "Loading the picture…", "It is in the room, behind your tablet.")]
    [InlineData("Old.gltf", "Loading the model…", ModelErrors.OldGltf)]
    [InlineData("Empty.gltf", "Loading the model…", ModelErrors.NothingToSee)]
    [InlineData("Gone.png", "Loading the picture…", MediaErrors.NotFetched)]
    public void Who_puts_a_file_into_the_room_is_told_when_it_is_there_or_else_why_it_is_not(string file, string first, string then)
    {
        using var place = new TabletRoom();
        var (mina, jonas) = (place.Enter(), place.Enter("Jonas"));
        if (then is ModelErrors.OldGltf or MediaErrors.NotFetched) place.Room.ExpectError("Failed to load");
        place.Open(mina, file);
        Assert.True(mina.Reads(first));
        place.Room.Await(() => mina.Reads(then));
        Assert.False(mina.Reads(first));
        Assert.False(jonas.Reads(then));
        // The lines for success begin with "It is", so the first letter tells them from the
        // failures. For a failure Jonas must find the reason on the thing itself.
        if (then[0] != 'I') place.Room.Await(() => jonas.All<MediaStatus>().Any(status => status.Line == then));
    }

    /// <summary>
    /// The same picture three times: the first hangs behind the tablet, the next goes to the right
    /// and the third to the left, and the message has to name each place.
    /// </summary>
    [Fact]
    public void Who_puts_up_a_picture_beside_another_is_told_where_it_is()
    {
        using var place = new TabletRoom();
        var mina = place.Enter();
        foreach (var where in (string[])["behind your tablet", "on your right", "on your left"])
        {
            place.Open(mina, "Valley.jpg");
            place.Room.Await(() => mina.Reads($"It is in the room, {where}."));
        }
    }

    [Fact]
    public void A_figure_that_one_puts_into_the_room_shows_its_face()
    {
        using var place = new TabletRoom();
        var mina = place.Enter();
        mina.Turn(0, 60);
        place.Open(mina, "Mina.glb");
        place.Room.Await(() => mina.Reads("It is in the room, in front of you."));
        var figure = mina.Find<NetworkModelLoader>().Transform;
        // The direction is made level first, so a difference in height does not count. A dot
        // product above 0.9 allows about 26 degrees between the figure's front and Mina.
        var toMina = Vector3.Normalize((mina.Player.Transform.Position - figure.Position).Level());
        Assert.True(Vector3.Dot(figure.Forward, toMina) > 0.9f);
    }

    [Fact]
    public void Who_sits_at_a_table_gets_a_model_onto_it_and_not_before_the_face()
    {
        using var place = new TabletRoom("Atrium");
        var mina = place.Enter();
        mina.Do(mina.Find<NetworkSitsManager>().sits[4].Sit);
        place.Room.Until(() => mina.Player.networkSit != null);
        place.Room.Seconds(1);
        place.Open(mina, "Mina.glb");
        // The model's height is used next, so the model itself must be loaded, not just its loader
        // spawned.
        place.Room.Await(() => mina.All<NetworkModelLoader>().Exists(loader => loader.Model != null));
        var model = mina.Find<NetworkModelLoader>();
        // The position is the middle of the model, so subtracting half its height gives its
        // underside, which must rest at 0.75: a model 0.5 high has its middle at 1.0.
        place.Room.Until(() => Math.Abs(model.Transform.Position.Y - model.Height / 2 - 0.75f) < 0.05f);
        Assert.InRange((model.Transform.Position - mina.Position).Level().Length(), 1.5f, 2.4f);
    }

    [Fact]
    public void The_next_model_takes_the_place_of_the_last_one()
    {
        using var place = new TabletRoom();
        var mina = place.Enter();
        place.Open(mina, "Mina.glb");
        place.Room.Await(() => mina.Reads("It is in the room, in front of you."));
        var first = mina.Find<NetworkModelLoader>().Transform.Position;
        // The second file ends in a different message from the first, so the wait below cannot be
        // satisfied by what is still on the tablet from before.
        place.Open(mina, "Empty.gltf");
        place.Room.Await(() => mina.Reads(ModelErrors.NothingToSee));
        Assert.Equal(first, mina.Find<NetworkModelLoader>().Transform.Position);
    }

    /// <summary>
    /// Starts with a backend that answers 502 before any list is known: the failure is shown, not
    /// an empty list. After one good answer a further 502 must show the failure and keep the known
    /// files.
    /// </summary>
    [Fact]
    public void While_the_backend_is_away_nobody_is_told_that_they_have_no_files_and_a_known_list_stays()
    {
        using var place = new TabletRoom { FilesStatus = 502 };
        place.Room.ExpectError("Failed to load user files");
        place.Room.ExpectError("File load error");
        place.Room.ExpectError("API Error");
        var mina = place.Enter();
        place.OpenFiles(mina);
        Assert.True(mina.Reads("Failed to load files from server"));
        Assert.False(mina.Reads("No files here"));

        foreach (var status in (int[])[200, 502])
        {
            place.FilesStatus = status;
            mina.Press("Refresh");
            place.Room.Await(() => mina.Reads("Agenda.pdf"));
            Assert.Equal(status != 200, mina.Reads("Failed to load files from server"));
        }
    }

    [Fact]
    public void A_long_list_is_scrolled_by_the_wheel()
    {
        using var place = new TabletRoom();
        // The spread copies the list into a new one before AddRange changes it, so the result is
        // three times the original length, enough to scroll.
        place.Files.AddRange([.. place.Files, .. place.Files]);
        var mina = place.Enter();
        place.OpenFiles(mina);
        var list = mina.OnTablet<ScrollView>("Rows");
        // The pointer has to rest on the list before the wheel turns, and two frames let the page
        // take notice of it.
        mina.Input.FeedMouse(mina.Do(() => list.Rect.ScreenPoint!.Value), default);
        place.Room.Frames(2);
        mina.Input.FeedWheel(new(0, -3));
        place.Room.Seconds(0.5f);
        Assert.True(mina.Do(() => list.Position.Y) > 0.1f);
    }

    /// <summary>
    /// Videos stays chosen throughout, which shows in two ways: a search reaches beyond it,
    /// ignoring the case of letters, and an emptied search field falls back to it.
    /// </summary>
    [Fact]
    public void A_search_covers_all_kinds_and_the_demo_files_stay_until_the_list_is_loaded_again()
    {
        using var place = new TabletRoom();
        var mina = place.Enter();
        place.OpenFiles(mina);
        mina.Press("Videos");
        Assert.Equal(["Balloons.mp4"], Listed());
        Type("AGEN");
        Assert.Equal(["Agenda.pdf"], Listed());
        Type("nothing");
        Assert.True(mina.Reads("No file has this name"));

        mina.Press("Demo");
        Type("pdf");
        // Loading the backend's list in the background must not push out the demo files. Pressing
        // Demo a second time brings the own files back.
        var load = mina.Do(() => FileDataManager.Instance.LoadFilesAsync());
        place.Room.Await(() => load.IsCompleted);
        Assert.Equal(["Demo PDF"], Listed());
        Type("");
        Assert.Equal(["Demo Video"], Listed());
        mina.Press("Demo");
        place.Room.Await(() => Listed() is ["Balloons.mp4"]);

        place.Files.Clear();
        mina.Press("Refresh");
        place.Room.Await(() => mina.Reads("No files here"));

        void Type(string text) => mina.Do(() => mina.OnTablet<TextField>("Search").Text = text);
        string[] Listed() => ListedFor(mina);
    }

    /// <summary>
    /// The text typed on the files page must not narrow what the video player offers, nor still be
    /// in force when Files is opened again.
    /// </summary>
    [Fact]
    public void A_player_offers_files_of_its_kind_whatever_was_searched_and_the_files_page_has_all_of_them_again()
    {
        using var place = new TabletRoom();
        var mina = place.Enter();
        place.OpenFiles(mina);
        var all = ListedFor(mina);
        // Typed text goes to the control that has the focus, so the field is clicked first; here
        // the search runs through real input instead of setting Text.
        mina.Click(mina.OnTablet<TextField>("Search"));
        mina.Input.FeedText("agenda");
        place.Room.Frames(2);
        Assert.Equal(["Agenda.pdf"], ListedFor(mina));

        mina.OpenApp("Video");
        mina.Press("OpenFiles");
        Assert.Equal(["Balloons.mp4"], ListedFor(mina));
        mina.OpenApp("Files");
        Assert.Equal(all, ListedFor(mina));
    }

    /// <summary>
    /// Returns the names in the order in which the rows are found under the tablet, so comparing
    /// two results also compares their order.
    /// </summary>
    private static string[] ListedFor(Person person) =>
        [.. person.Tablet.SceneObject.FindAllInChildren<FileItemUI>().Select(row => row.fileNameText!.Text)];
}
