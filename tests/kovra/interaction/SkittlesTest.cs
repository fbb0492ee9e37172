/*
 * Plays one hit in the Garden: a ball is launched on the server at a skittle, which falls and
 * later stands up again at its place. The server's skittle is the measure, and AssertSeenByAll
 * compares it with the copy of each person, once while it is down and once when it is back. Leyla
 * enters between the fall and the first comparison, so she has to receive a state that she did not
 * see come about.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.Interaction;

public sealed class SkittlesTest
{
    [Fact]
    public void A_skittle_that_a_ball_hits_falls_and_stands_up_again_for_everybody_and_a_latecomer()
    {
        const float flight = 0.5f;
        using var room = new TestRoom(room: "Garden");
        var people = new List<Person> { room.Enter("Mina"), room.Enter("Jonas") };
        var (skittle, ball) = (room.Server.Find<SharedBody>("Skittle 3"), room.Server.Find<SharedBody>("Small ball 2"));
        // By then all of them lie still.
        room.Seconds(3);
        var (home, upright) = (skittle.Transform.Position, skittle.Transform.WorldRotation);
        var way = home - ball.Transform.Position;
        // Aims so that the ball arrives after flight seconds. The upward part, 9.81 * 0.5 / 2 =
        // 2.45, lifts it by 1.23 metres in that time, just what gravity takes away.
        room.Server.Do(() => ball.Launch(way / flight + Vector3.UnitY * 9.81f * flight / 2, default));
        room.Until(() => Vector3.Distance(home, skittle.Transform.Position) > 0.5f);
        people.Add(room.Enter("Leyla"));
        room.Seconds(2);
        AssertSeenByAll(skittle.Transform.Position, skittle.Transform.WorldRotation);

        room.Until(() => Vector3.Distance(home, skittle.Transform.Position) < 0.01f, mostSeconds: 20);
        // The server's skittle is home by now. The extra second lets the copies of the others
        // catch up.
        room.Seconds(1);
        AssertSeenByAll(home, upright);

        void AssertSeenByAll(Vector3 place, Quaternion rotation) => Assert.All(people, person =>
        {
            var seen = person.Copy(skittle).Transform;
            Near.Equal(place, seen.Position);
            Assert.Equal(0, Rotation.Angle(rotation, seen.WorldRotation), 2f);
        });
    }
}
