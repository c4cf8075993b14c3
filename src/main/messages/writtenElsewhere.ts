interface WrittenElsewhereDeps {
  /** When somebody last wrote to this client alone; 0 for not since that time. */
  writtenAt: (phone: string, earliest: number) => Promise<number>
  textSent: (phone: string, at: number) => void
}

/** Tells Contacts whom somebody wrote to from elsewhere. A group text contacts nobody, and shows only by its other copies. */
export function createWrittenElsewhere({ writtenAt, textSent }: WrittenElsewhereDeps) {
  /** The time of the first text to each number. */
  const noted = new Map<string, number>()
  return {
    note: (phone: string, at: number): void => void noted.set(phone, Math.min(at, noted.get(phone) ?? at)),
    /** To be called once all copies of a group text are here. */
    async tell(): Promise<void> {
      for (const [phone, first] of noted) {
        const at = await writtenAt(phone, first - 1)
        noted.delete(phone)
        if (at > 0) textSent(phone, at)
      }
    },
    clear: () => noted.clear(),
  }
}
