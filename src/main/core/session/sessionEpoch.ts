// Raised when the person or practice whose data may be written is no longer the one it was: by sign-out, leaving a
// practice, erasing, a wipe and the sign-in of another person or practice.
let epoch = 0

export const sessionEpoch = {
  raise: () => {
    epoch += 1
  },
  /** Call before an await, and check the result before writing practice data or storing a session. */
  guard: () => {
    const taken = epoch
    return () => taken === epoch
  },
}
