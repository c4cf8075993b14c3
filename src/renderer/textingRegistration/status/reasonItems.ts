const MARKER = /^(?:[•*-]|\d+\.)\s*/

/** The points of a carrier's reason; null when it is no list. */
export function reasonItems(text: string): string[] | null {
  const lines = text.split(/\r?\n/).flatMap((line) => line.trim() || [])
  const marked = lines.filter((line) => MARKER.test(line) && !line.startsWith('**'))
  if (marked.length >= 2) return marked.map((line) => line.replace(MARKER, '').trim())
  const parts = text.split('•').flatMap((part) => part.trim() || [])
  return parts.length >= 2 ? parts : null
}
