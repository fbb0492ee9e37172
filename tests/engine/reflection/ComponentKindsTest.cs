/*
 * Pins down how a component's kind is found by name. The kinds declared here share short names
 * with an engine component and with a global one, so each row of the theory shows which candidate
 * wins, and the fact narrows the search to the engine's own.
 */
using Kovra.Engine;

namespace Kovra.Tests.Reflection
{
    /// <summary>Shares its short name with a component of the engine.</summary>
    public sealed class MeshRenderer : Behaviour;

    public sealed class ComponentKindsTest
    {
        /// <summary>
        /// Within this namespace a bare MeshRenderer or Beacon means the local type, so the rivals
        /// are written with a prefix. "Beacon" gives the global kind because the local one is
        /// marked as network; Radar has no rival.
        /// </summary>
        [Theory]
        [InlineData("MeshRenderer", typeof(Engine.MeshRenderer))]
        [InlineData("Kovra.Tests.Reflection.MeshRenderer", typeof(MeshRenderer))]
        [InlineData("Kovra.Tests.Reflection.MeshRenderer, Engine.Tests", typeof(MeshRenderer))]
        [InlineData("Beacon", typeof(global::Beacon))]
        [InlineData("Kovra.Tests.Reflection.Beacon", typeof(Beacon))]
        [InlineData("Radar", typeof(Radar))]
        [InlineData("RectTransform", typeof(RectTransform))]
        [InlineData("meshRenderer", null)]
        [InlineData("String", null)]
        public void A_name_finds_the_engines_kinds_first_and_the_networks_last(string name, Type? kind) =>
            Assert.Equal(kind, ComponentKinds.Find(name));

        [Fact]
        public void The_engines_own_kinds_can_be_asked_for_alone()
        {
            Assert.Equal(typeof(Engine.MeshRenderer), ComponentKinds.FindInEngine("MeshRenderer"));
            Assert.Null(ComponentKinds.FindInEngine("Label"));
            Assert.Null(ComponentKinds.FindInEngine("Beacon"));
        }
    }

    [KindFamily(KindFamily.Network)] public sealed class Beacon : Behaviour;
    [KindFamily(KindFamily.Network)] public sealed class Radar : Behaviour;
}

/// <summary>A program's kind without a namespace.</summary>
public sealed class Beacon : Kovra.Engine.Behaviour;
