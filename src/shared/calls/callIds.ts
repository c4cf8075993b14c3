/** "call_", the start in milliseconds, and a random suffix. */
const LOCAL_CALL_ID = /^call_\d{13}_[a-z0-9]{1,8}$/

export const isLocalCallId = (id: string): boolean => LOCAL_CALL_ID.test(id)

export const isServerCallId = (id: unknown): id is string =>
  typeof id === 'string' && /^call_[\w:-]{6,120}$/.test(id) && !isLocalCallId(id)
