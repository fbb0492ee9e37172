/*
 * Tests stickers from the press of a button to what the other people see: emotes that move the
 * body and emojis that rise above the head. One person sends, from a wall menu, the tablet or
 * PlayerStickerHandler directly, and a second one mostly serves as the observer, whose copies of
 * the avatar and emoji are inspected. Effects have to cross the network and play out, so the tests
 * let room time pass between sending and checking.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Stickers;
using Kovra.Tests.Interaction;
using Kovra.Tests.Network;

namespace Kovra.Tests.Stickers;

public class StickersTest
{
    /// <summary>
    /// Positions in the list of stickers, as the handler's methods take them. Wave is an emote and
    /// Heart an emoji, and the two follow different rules.
    /// </summary>
    private const int Wave = 0, Heart = 4;

    [Theory, InlineData(DeviceKind.Desktop), InlineData(DeviceKind.Phone), InlineData(DeviceKind.Headset)]
    public void The_menu_on_a_rooms_wall_opens_sends_and_closes(DeviceKind device)
    {
        using var room = new TestRoom(room: "Atrium", scene: () =>
            new SceneObject("Wall").Add<AddressableXRLoader>(wall => wall.addressableReference = "furniture/Sticker menu"));
        var (mina, jonas) = (room.Enter("Mina", device), room.Enter("Jonas"));
        // The loader brings the menu in some time after the guest has entered, so nothing can be
        // found on it before this.
        room.Await(() => mina.All<StickerMenuManager>().Count == 1);
        var menu = mina.Find<StickerMenuManager>();
        Press("Open");
        Press("StickerBtn_Heart");
        Assert.NotNull(jonas.Do(() => Search.ByName("Emoji_Heart")));
        Assert.Equal("Everybody sees it on you: Heart", mina.Own<RoomNotice>().words!.Text);
        Assert.False(menu.menuPanel!.Active);

        // Moves the whole menu so that the wanted button lies one unit straight ahead of the eyes.
        // The turn must come before the shift, because turning the menu also moves the button from
        // which the shift is measured.
        void Press(string name)
        {
            var (button, eyes) = (mina.Find<Button>(name), mina.Do(() => Camera.Main!.Transform));
            menu.Transform.WorldRotation = eyes.WorldRotation;
            menu.Transform.Position += eyes.Position + eyes.Forward - button.Transform.Position;
            room.Frames(2);
            mina.Click(button);
            room.Seconds(0.5f);
        }
    }

    [Theory, InlineData(DeviceKind.Desktop), InlineData(DeviceKind.Phone), InlineData(DeviceKind.Headset)]
    public void Who_sends_a_sticker_reads_on_the_tablet_that_all_see_it_but_not_when_it_came_too_soon(DeviceKind device)
    {
        using var room = new TestRoom();
        var mina = room.Enter("Mina", device);
        mina.TakeOutTablet();
        mina.Press("Button_Stickers");
        room.Seconds(0.5f);
        mina.Press("StickerBtn_Heart");
        // Follows the heart without a pause and must be refused, so the label goes on naming the
        // heart.
        mina.Press("StickerBtn_Smile");
        room.Seconds(0.3f);
        Assert.Equal("Everybody sees it on you: Heart", mina.OnTablet<Label>("Sent").Text);
        mina.SaveTabletPicture($"{device} sticker");
    }

    [Theory]
    [InlineData(DeviceKind.Desktop, false), InlineData(DeviceKind.Phone, false), InlineData(DeviceKind.Headset, false)]
    [InlineData(DeviceKind.Desktop, true), InlineData(DeviceKind.Headset, true)]
    public void The_others_see_a_hand_wave_and_sink_again_twice(DeviceKind device, bool seated)
    {
        using var room = new TestRoom(room: seated ? "Atrium" : null);
        var mina = room.Enter("Mina", device);
        var jonas = room.Enter("Jonas");
        if (seated) mina.Find<NetworkSitsManager>().sits[4].Sit();
        room.Seconds(1);
        var avatar = mina.SeenBy(jonas).AvatarRoot!;
        // Without a window nothing is on screen, and clips would only count their time.
        avatar.Find<ClipPlayer>()!.WhenOffScreen = OffScreen.Animate;
        mina.TakeOutTablet();
        mina.Press("Button_Stickers");
        room.Seconds(0.5f);
        // Taken before the wave, in the person's resting pose. The hips must keep this height, or
        // a seated person would be standing up to wave.
        var hips = HeightOf("Hips");
        for (var time = 0; time < 2; time++)
        {
            mina.Press("StickerBtn_Wave");
            room.Seconds(1);
            var raised = PlaceOf("RightHand");
            Assert.InRange(raised.Y - HeightOf("Head"), -0.25f, 0.3f);
            Assert.Equal(hips, HeightOf("Hips"), 0.05f);
            // 2.8 seconds after the press the wave must be over: walking is free again and the
            // hand has left the raised position. The second round shows that the emote can start
            // afresh.
            room.Seconds(1.8f);
            Assert.False(jonas.Copy(mina.Own<PlayerStickerHandler>()).IsLocomotionBlocked);
            Assert.True(Vector3.Distance(raised, PlaceOf("RightHand")) > 0.1f);
        }

        Vector3 PlaceOf(string bone) => AvatarBones.FindBoneByName(avatar.Transform, bone)!.Position;
        float HeightOf(string bone) => PlaceOf(bone).Y;
    }

    [Fact]
    public void Of_a_flood_one_emoji_rises_above_the_head_and_goes_though_its_sender_has_left()
    {
        using var room = new TestRoom();
        var mina = room.Enter();
        var jonas = room.Enter("Jonas");
        // The command skips the sender's own check, so the server has to sort these out. The first
        // two are no valid positions, the first heart passes, and what comes right behind it is
        // too soon, which leaves one emoji.
        foreach (var index in (int[])[-1, int.MaxValue, Heart, Heart, Wave, Heart]) mina.Own<PlayerStickerHandler>().CmdUseSticker(index);
        room.Seconds(0.3f);
        var emoji = Assert.Single(jonas.All<FloatingEmoji>());
        Assert.Equal("Emoji_Heart", emoji.Name);
        Assert.InRange(emoji.Transform.Position.Y, 2, 3);
        // The sender goes while the emoji is still rising, so it must end by itself and not with
        // its owner.
        mina.Leave();
        room.Seconds(2);
        Assert.False(emoji.Exists());
    }

    [Fact]
    public void Who_holds_a_thing_can_send_an_emoji_but_no_emote()
    {
        using var room = new TestRoom(scene: () => Things.AddBox());
        var mina = Holder.Enter(room, DeviceKind.Desktop);
        mina.Take();
        var stickers = mina.Person.Own<PlayerStickerHandler>();
        Assert.False(stickers.TryRequestSticker(Wave));
        // The request above was refused on the sender's side. Sending the command regardless shows
        // that the server refuses it as well.
        stickers.CmdUseSticker(Wave);
        Assert.True(stickers.TryRequestSticker(Heart));
        room.Until(() => room.Logged("Server rejected animation sticker") && mina.Person.Do(() => Search.ByName("Emoji_Heart")) != null);
    }

    [Fact]
    public void A_copy_that_went_into_the_pool_while_it_waved_walks_and_waves_for_its_next_person()
    {
        using var room = new TestRoom(scene: RealmsTest.AddRealms);
        var mina = room.Enter();
        var jonas = room.Enter("Jonas");
        var copy = jonas.Copy(mina.Own<PlayerStickerHandler>());
        for (var time = 0; time < 2; time++)
        {
            mina.Own<PlayerStickerHandler>().TryRequestSticker(Wave);
            // The copy must be in the middle of a wave when its person goes away, otherwise it
            // would enter the pool at rest and the test would show nothing.
            room.Until(() => copy.IsLocomotionBlocked, mostSeconds: 1);
            RealmsTest.Go(room, mina, RealmsTest.First);
            RealmsTest.Go(room, mina, RealmsTest.Outside);
            room.Seconds(1.2f);
            // Proves that the pool handed back the same copy. With a new one, the check for
            // leftovers of the old wave below would pass for the wrong reason.
            Assert.Same(copy, jonas.Copy(mina.Own<PlayerStickerHandler>()));
            Assert.True(!copy.IsLocomotionBlocked && copy.SceneObject.FindInChildren<ClipPlayer>() is { Enabled: true, IsPlaying: true });
        }
    }
}
