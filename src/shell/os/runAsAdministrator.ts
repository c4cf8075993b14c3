import { join } from 'node:path'

import { thisSystem } from './system.ts'

const MAC_SCRIPT = `on run argv
set wholeLine to ""
repeat with oneWord in argv
set wholeLine to wholeLine & quoted form of (oneWord as text) & " "
end repeat
do shell script wholeLine with administrator privileges
end run`

const quoted = (text: string) => `'${text.replaceAll("'", "''")}'`

/** PowerShell passes the arguments on as one text, so those with blanks need quotation marks of their own. */
const windowsScript = (program: string, args: readonly string[]) =>
  `$ErrorActionPreference = 'Stop'; exit (Start-Process -FilePath ${quoted(program)} -ArgumentList ${quoted(
    args.map((arg) => `"${arg}"`).join(' '),
  )} -Verb RunAs -WindowStyle Hidden -Wait -PassThru).ExitCode`

/** The system asks for an administrator first. Rejects if none agrees, and if the program fails. */
export async function runAsAdministrator(platform: NodeJS.Platform, program: string, ...args: string[]): Promise<void> {
  if (platform === 'darwin') return void (await thisSystem.run('osascript', '-e', MAC_SCRIPT, program, ...args))
  if (platform !== 'win32') throw new Error('This system has no administrator to ask')
  const shell = join(process.env.SystemRoot ?? 'C:\\Windows', 'System32/WindowsPowerShell/v1.0/powershell.exe')
  await thisSystem.run(shell, '-NoProfile', '-NonInteractive', '-Command', windowsScript(program, args))
}
