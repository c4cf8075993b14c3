/** Reloading this key makes an open palette ask the features for their lists again. */
export const SEARCH_KEY = ['search'] as const
