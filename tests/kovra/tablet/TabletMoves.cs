using Kovra.Engine;
using Kovra.UI;

namespace Kovra.Tests;

/// <summary>What somebody does with the own tablet, by the means of their device.</summary>
public static class TabletMoves
{
    extension(Person person)
    {
        public TabletNavigationManager Tablet => person.Find<TabletNavigationManager>();

        private bool WearsHeadset => person.World.Settings.Device == DeviceKind.Headset;

        /// <summary>Or puts it away.</summary>
        public void TakeOutTablet()
        {
            if (person.WearsHeadset) person.PressButton(HandSide.Left);
            else person.Tap(Key.T);
        }

        /// <summary>By the name of its page.</summary>
        public void OpenApp(string app)
        {
            person.Press("Button_Home");
            person.Press($"App_{app}");
        }

        /// <summary>The uppermost control of this name that is shown.</summary>
        public void Press(string control) => person.Press(person.OnTablet<Control>(control));

        public void Press(Control control)
        {
            if (person.WearsHeadset) person.RayClick(control);
            else person.Click(control);
        }

        public T OnTablet<T>(string name) where T : Component =>
            person.Tablet.SceneObject.FindAllInChildren<T>().FindLast(shown => shown.Name == name)
            ?? throw new InvalidOperationException($"The tablet shows no {typeof(T).Name} {name}.");

        public bool Reads(string text) => person.Tablet.SceneObject.FindAllInChildren<Label>().Exists(label => label.Text.Contains(text));

        public void SaveTabletPicture(string name) =>
            Pictures.Save(person.Do(() => person.Tablet.Find<Canvas>()!.Draw()), $"tablet {name}");
    }
}
