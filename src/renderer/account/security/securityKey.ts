/** The prefix of every query of this section: approving a device or resetting a member also adds to the activity. */
export const SECURITY_KEY = ['account', 'security'] as const
