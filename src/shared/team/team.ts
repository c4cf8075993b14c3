export interface TeamMember {
  user_id: string
  email: string | null
  name: string | null
  /** "owner", "admin", "clinician", "scheduler", or another word of the service's in lower case. */
  role: string
  avatar_url: string | null
  /** The signed-in person. */
  me: boolean
}

export interface TeamInvite {
  invite_id: string
  status: 'sent' | 'expired' | 'failed_acceptance'
  email: string
  role: string
  expires_at: string | null
  line_ids: string[]
}

/** The roles that an admin can give; nobody is made an owner. */
export const TEAM_ROLES = ['admin', 'clinician', 'scheduler'] as const
export type TeamRole = (typeof TEAM_ROLES)[number]

/** A colleague's computer or phone. */
export interface MemberDevice {
  device_id: string
  device_name: string | null
  platform: string
  /** It holds keys of the practice. */
  linked: boolean
  line_ids: string[]
  /** "practice" stands for the contacts, "inbox" for the forms inbox. */
  scopes: string[]
  last_seen_at: string | null
}

export interface DeviceRemoval {
  removed: boolean
  emailed: boolean
  scope: 'practice' | 'device' | null
}

/** An e-mail address of one member, which somebody else takes over when that member leaves. */
export interface PersonalAddress {
  sender_id: string
  /** The part before the "@". */
  local_part: string
  domain: string | null
  successor_sub: string | null
  /** The successor's computer holds the address's keys. */
  handover_complete: boolean
  no_reader: boolean
}

export interface Successor {
  sender_id: string
  successor_sub: string
}

export type PersonalAddresses = { state: 'ok'; addresses: PersonalAddress[] } | { state: 'offline' | 'error' }

/** Answers of the service that lead back to a step of the hand-over. */
export const HANDOVER_CODES = ['SUCCESSOR_REQUIRED', 'HANDOVER_PENDING', 'HANDOVER_CHANGED'] as const
export type HandoverCode = (typeof HANDOVER_CODES)[number]

export type MemberRemoval = { ok: true } | { ok: false; code: 'offline' | HandoverCode }

/** Where invitations can go. */
export const isEmailAddress = (text: string): boolean => /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text)

/** An open invite, as the line-only build lists it. */
export interface PracticeInvite {
  invite_id: string
  email?: string
  role: string
  status: string
  created_at: string
  expires_at: string
}

/** Somebody of the practice, as every colleague may see them. */
export interface PracticeUser {
  user_id: string
  email: string
  name?: string | null
  role: string
  roles?: string[]
}
