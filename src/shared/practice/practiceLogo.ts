const LOGO_TYPES = ['image/png', 'image/jpeg']
const LOGO_MAX_BYTES = 2 * 1024 * 1024

/** What the file picker offers. */
export const LOGO_ACCEPT = LOGO_TYPES.join(',')

/** Why a file can't be the practice's logo, or null. */
export function logoProblem({ type, size }: { type: string; size: number }): string | null {
  if (!LOGO_TYPES.includes(type)) return 'Use a PNG or JPG.'
  return size > LOGO_MAX_BYTES ? 'Logos can be up to 2 MB.' : null
}
