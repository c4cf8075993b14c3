const MAX_LENGTH = 120

/** The sender chooses the name, so it must not name a folder or a hidden file. A long one keeps its extension. */
export function safeFileName(name: string, fallback = 'file'): string {
  const clean = name
    .replace(/[\p{Cc}<>:"/\\|?*]/gu, '_')
    .replace(/^[.\s]+/, '')
    .trim()
  if (clean.length <= MAX_LENGTH) return clean || fallback
  const extension = /\.[a-z\d]{1,10}$/i.exec(clean)?.[0] ?? ''
  return clean.slice(0, MAX_LENGTH - extension.length).trimEnd() + extension
}
