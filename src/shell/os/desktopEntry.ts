export interface App {
  /** As people read it. */
  name: string
  /** The lower-case id that the system uses. */
  id: string
  /** A picture file, or empty. */
  icon: string
  /** The program and its arguments that start the application. */
  command: string[]
}

/** The file by which a Linux desktop knows a program. */
export function desktopEntry({ name, id, icon, command }: App, more: Record<string, string>): string {
  const fields = {
    Type: 'Application',
    Name: name,
    Exec: command.map(quoted).join(' ') + ' %u',
    Icon: icon,
    StartupWMClass: id,
    ...more,
  }
  const lines = Object.entries(fields).map(([key, value]) => `${key}=${value}\n`)
  return `[Desktop Entry]\n${lines.join('')}`
}

/**
 * Read twice: as the value of a field, then as an argument in quotation marks, where % begins a placeholder. Plain desktops
 * look for a program whose name has the quotation marks in it, so they are left out where nothing needs them.
 */
function quoted(argument: string): string {
  if (/^[\w@+=:,./-]+$/.test(argument)) return argument
  const inQuotes = argument.replace(/["`$\\]/g, '\\$&').replaceAll('%', '%%')
  return `"${inQuotes.replaceAll('\\', '\\\\')}"`
}
