@echo off
rem Starts Kovra on this machine. "run help" lists what else it can start.
cd /d "%~dp0"
set project=src\launcher
if "%~1"=="bench" set project=bench
dotnet build %project% -c Release -v quiet --nologo 1>&2 <nul || exit /b 1
rem As in "run": the number is hexadecimal, and keeps collections of the voice's garbage rare.
if not defined DOTNET_GCgen0size set DOTNET_GCgen0size=2000000
.build\bin\Kovra.Launcher\release\Kovra.Launcher.exe %*
