/*
 * Loads clips and templates from YAML held in memory and checks what they do once the world steps.
 * The first two tests play them and compare values at known times, counting frames of 0.02 s. The
 * last feeds a clip with mistakes and expects each to be reported in the log.
 */
using Kovra.Engine;

namespace Kovra.Tests.Animation;

public sealed class AnimationDocumentTest : IDisposable
{
    private readonly TestWorld _test = new();
    public void Dispose() => _test.Dispose();

    [Fact]
    public void A_notice_is_described_with_how_it_shows_and_hides()
    {
        var resources = new Resources(new TestFiles(
            ("shown.clip.yaml", """
                moves:
                  .:
                    OpacityGroup.alpha: { 0: 0, 0.2: 1 }
                    OpacityGroup.blocksPointers: true
                  Box:
                    RectTransform.anchoredPosition: { 0: [0, -40], 0.2: [0, 0] }
                """),
            ("Notice.template.yaml", """
                RectTransform: { place: bottom }
                OpacityGroup:
                Animator:
                  parameters:
                    - { name: Show }
                    - { name: Hide }
                  fromAnywhere:
                    - { to: Shown, when: Show }
                    - { to: Hidden, when: Hide }
                  states:
                    - name: Hidden
                      clip: { moves: { .: { OpacityGroup.alpha: 0, OpacityGroup.blocksPointers: false } } }
                    - name: Shown
                      clip: shown
                      ended:
                        - Animator.SetTrigger(Hide)
                children:
                  - { name: Box, Image: }
                """)));
        // Works on a copy of the instance, so the animator has to move the copy's own Box.
        var notice = resources.Load<Template>("Notice")!.Instantiate().Copy();
        var (group, animator) = (notice.Find<OpacityGroup>()!, notice.Find<Animator>()!);
        var box = (RectTransform)notice.Transform.Children[0];
        _test.Frames();
        Assert.Equal((0, false), (group.Alpha, group.BlocksPointers));

        animator.SetTrigger("Show");
        // One frame goes into entering the state and five play 0.1 s of the 0.2 s clip, so opacity
        // is at 0.5 and the box halfway from -40 to 0. The flag has no keys and holds from the
        // start.
        _test.Frames(6);
        Assert.Equal((0.5f, true, -20), (MathF.Round(group.Alpha, 3), group.BlocksPointers, MathF.Round(box.AnchoredPosition.Y, 2)));
        _test.Frames(5);
        Assert.Equal((1, 0), (group.Alpha, box.AnchoredPosition.Y));
        // The clip reached its end in the frame before. Now "ended" sets the Hide trigger, which
        // leads back to Hidden with no call from the test.
        _test.Frames();
        Assert.Equal("Hidden", animator.StateOf()!.Name);
    }

    [Fact]
    public void A_wheel_turns_steadily_through_the_full_circle()
    {
        var resources = new Resources(new TestFiles(
            ("turn.clip.yaml", "smooth: false\nmoves: { .: { rotation: { 0: [0, 0, 0], 4: [0, 0, 360] } } }")));
        var wheel = new SceneObject("Wheel");
        // 360 degrees in 4 s is 90 a second, and "smooth: false" keeps that even. The fourth
        // second ends at 360, which is 0, and the fifth shows that the loop goes on.
        wheel.Add<ClipPlayer>(player => player.Add(resources.Load<AnimationClip>("turn")!).Loop = true);
        foreach (var angle in (float[])[90, 180, 270, 0, 90])
        {
            _test.Seconds(1);
            // Compares by difference of angle, so that 359.99 counts as close to 0.
            Assert.Equal(0, Rotation.Difference(angle, wheel.Transform.Angles.Z), 2);
        }
    }

    [Fact]
    public void Mistakes_are_told_with_the_nearest_right_name()
    {
        // Announced before loading, since the log fails a test on errors it did not expect. The
        // number in brackets is the row in the YAML, with "moves:" as 1. Four messages from one
        // load show that reading goes on after a mistake.
        _test.ExpectError("bad.clip.yaml(3): Light has no \"intesity\" that can move. Did you mean \"Intensity\"?");
        _test.ExpectError("bad.clip.yaml(4): \"postion\" is nothing that moves.");
        _test.ExpectError("bad.clip.yaml(5): \"1, 2\" does not fit. Write 3 numbers");
        _test.ExpectError("bad.clip.yaml(6): \"soon\" is no number of seconds.");
        new Resources(new TestFiles(("bad.clip.yaml", """
            moves:
              .:
                Light.intesity: 3
                postion: 0, 1, 2
                position: 1, 2
                scale: { soon: 1 }
            """))).Load<AnimationClip>("bad");
    }
}
