@echo off
rem Starts Kovra on this machine. "run help" lists what else it can start.
setlocal
rem Where the files lie that the user names.
set "CALLED_FROM=%CD%"
cd /d "%~dp0"
rem Kovra's programs look for .NET where its installer puts it, and not in a folder of the user.
if not defined DOTNET_ROOT for %%d in (dotnet.exe) do set "DOTNET_ROOT=%%~dp$PATH:d"
set project=src\launcher
if "%~1"=="bench" set project=bench
dotnet build %project% -c Release -v quiet --nologo 1>&2 <nul || exit /b 1
rem As in "run": the number is hexadecimal, and keeps collections of the voice's garbage rare.
if not defined DOTNET_GCgen0size set DOTNET_GCgen0size=2000000
.build\bin\Kovra.Launcher\release\Kovra.Launcher.exe %*
