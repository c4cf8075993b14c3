/** Whether both are the same address, whichever way somebody wrote it. None is like no other. */
export const sameEmail = (one: string | null | undefined, other: string | null | undefined): boolean =>
  !!one && !!other && one.trim().toLowerCase() === other.trim().toLowerCase()
