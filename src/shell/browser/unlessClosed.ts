/** Whoever closes a dialog's window, even while it opens, has cancelled what it was for. */
export async function unlessClosed<Answer>(answer: Promise<Answer>, cancelled: Answer): Promise<Answer> {
  try {
    return await answer
  } catch (error) {
    if (String(error).endsWith('PAGE_GONE')) return cancelled
    throw error
  }
}
