@echo off
rem Starts Dolva by a double click.
pushd "%~dp0"
node --version >nul 2>nul
if errorlevel 1 (
  echo Dolva needs Node.js 20.19 or newer. Install it from https://nodejs.org, then start this again.
  pause
  exit /b 1
)
node scripts\start.mjs %*
rem Exit codes are negative after a crash of Node.
if not %errorlevel%==0 pause
