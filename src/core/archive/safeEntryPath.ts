import { resolveInside } from '../files/insideFolder'

/**
 * Where an archive's entry goes when it is unpacked into the folder. Undefined for a name that would leave the folder,
 * enter a hidden one, or name no file. Archives travel, so "\" is refused also where it would be harmless.
 */
export function safeEntryPath(folder: string, name: string): string | undefined {
  return name.includes('\\') ? undefined : resolveInside(folder, name)
}
