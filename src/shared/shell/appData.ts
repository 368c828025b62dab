/**
 * The path segments of the folder in which every application has its data folder. The application and the connector
 * must agree on it. `system` is Node's name for the platform.
 */
export function appDataSegments(system: string, home: string, variables: Record<string, string | undefined>): string[] {
  if (system === 'darwin') return [home, 'Library', 'Application Support']
  if (system === 'win32') return variables.APPDATA ? [variables.APPDATA] : [home, 'AppData', 'Roaming']
  return variables.XDG_CONFIG_HOME ? [variables.XDG_CONFIG_HOME] : [home, '.config']
}
