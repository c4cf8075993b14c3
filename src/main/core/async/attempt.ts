/** Runs a step whose failure must not stop the others. Returns whether it succeeded. */
export async function attempt(step: () => unknown, failed?: (error: unknown) => void): Promise<boolean> {
  try {
    await step()
    return true
  } catch (error) {
    failed?.(error)
    return false
  }
}
