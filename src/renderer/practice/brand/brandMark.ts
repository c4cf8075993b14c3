/** Up to two letters for a practice without a logo. */
export function initialsOf(name: string): string {
  const words = name.split(/\s+/).filter((word) => /[a-z\d]/i.test(word))
  return (
    words
      .slice(0, 2)
      .map((word) => word.charAt(0).toUpperCase())
      .join('') || 'K'
  )
}
