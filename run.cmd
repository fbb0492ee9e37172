@echo off
rem Starts Kovra on this machine. "run help" lists what else it can start.
cd /d "%~dp0"
dotnet run --project src\client -c Release -v quiet -- %*
