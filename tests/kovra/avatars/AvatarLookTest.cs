/*
 * Renders rows of dressed figures with a flat, orthographic camera, first walking, then resting,
 * speaking and blinking. The walking picture is checked by looking for something other than
 * background at the place of each important bone. The pictures of the faces are only saved. Each
 * figure walks, rests and speaks in the same world, so the order of steps decides what a picture
 * shows.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests;

/// <summary>Fitted people as a camera sees them. The pictures are kept, to be looked at.</summary>
public sealed class AvatarLookTest : IDisposable
{
    private const int Width = 1500, Height = 700;
    private const float Apart = 0.8f;

    private readonly Studio _studio = new(Width, Height);

    public AvatarLookTest()
    {
        Screen.Current.Quality.AntiAliasing = 4;
        _studio.Camera.BackgroundColor = new Color(0.55f, 0.62f, 0.7f);
        var sun = new SceneObject("Sun").Add<Light>();
        (sun.Type, sun.Intensity, sun.Color) = (LightType.Sun, 2.4f, new Color(1, 0.91f, 0.8f));
        sun.Transform.Angles = new Vector3(40, 35, 0);
    }

    public void Dispose() => _studio.Dispose();

    [Theory]
    [InlineData("the six", "1.glb", "2.glb", "3.glb", "4.glb", "5.glb", "6.glb")]
    [InlineData("odd models", "odd-parts.glb", "no-face-shapes.glb", "other-format.fbx")]
    public void Fitted_people_are_whole_while_they_walk_speak_and_blink(string name, params string[] files)
    {
        var empty = _studio.Shoot().ColorAt(0, 0);
        // The row is centred on zero: six figures stand from -2 to 2 metres, 0.8 apart. Each wears
        // "6.glb" first, so anything left over from a previous avatar would be in the picture.
        var figures = files
            .Select((file, i) => new Figure(Vector3.UnitX * Apart * (i - (files.Length - 1) / 2f)).Wear("6.glb").Wear(file))
            .ToArray();
        foreach (var figure in figures)
        {
            figure.Player.Transform.Angles = new Vector3(0, 160, 0);
            figure.Walk.UpdateLocomotion(wantsMove: true, speed: 7.5f);
            // Time passes between one start and the next, so the figures are caught at different
            // points of their stride.
            _studio.World.Step(0.16f);
        }
        _studio.World.Step(0.1f);
        Aim(height: 0.9f, halfHeight: 1.15f);
        var picture = _studio.Shoot($"avatars, {name} walking");

        foreach (var figure in figures)
            foreach (var bone in (string[])["Head", "Spine1", "LeftLeg", "RightLeg", "LeftFoot", "RightFoot", "LeftHand", "RightHand"])
            {
                // The picture shows twice the half height of 1.15, thus 2.3 metres, which makes
                // about 304 pixels a metre. The 2.3 has to follow the value given to `Aim`.
                var place = (figure.Bone(bone).Position - _studio.Camera.Transform.Position) * Height / 2.3f;
                Assert.True(picture.ColorAt(Width / 2 + (int)place.X, Height / 2 - (int)place.Y) != empty, $"Nothing is seen at a {bone}.");
            }
        ShootFaces(name, figures);
    }

    private void ShootFaces(string name, Figure[] figures)
    {
        foreach (var figure in figures)
        {
            // Moves the row together, from 0.8 to 0.36 metres apart, to fit the closer view.
            figure.Player.Transform.Position *= 0.45f;
            figure.Walk.UpdateLocomotion(wantsMove: false, speed: 0);
        }
        Aim(height: 1.4f, halfHeight: 0.52f);
        _studio.World.Step(0.3f);
        _studio.Shoot($"avatars, {name} resting");

        foreach (var figure in figures)
        {
            (figure.Voice.LipSyncLevel, figure.Voice.LipSyncLowBand) = (1, 1);
            AvatarLipSyncUtility.RefreshEyeBlink(figure.Avatar);
        }
        // Three seconds pass in all, 12 times 0.245 and then 0.08, before mouths and eyelids are
        // photographed.
        for (var frame = 0; frame < 12; frame++) _studio.World.Step(0.245f);
        _studio.World.Step(0.08f);
        _studio.Shoot($"avatars, {name} speaking and blinking");
    }

    /// <summary>
    /// The distance of 3 metres does not affect the size of anything; with this projection only the
    /// half height does.
    /// </summary>
    private void Aim(float height, float halfHeight) =>
        (_studio.Camera.Transform.Position, _studio.Camera.OrthographicHalfHeight) = (new Vector3(0, height, -3), halfHeight);
}
