/** Encodes an id as a path segment. An empty id or a dot would address another resource, so they are refused. */
export function idInPath(id: unknown): string {
  if (typeof id !== 'string' || /^\.{0,2}$/.test(id)) throw new Error('Invalid id')
  return encodeURIComponent(id)
}

export const linePath = (lineId: string, rest = '') => `/lines/${idInPath(lineId)}${rest}`
