// Records of the signed-in person's account, and of who may get into the practice.

export interface MobileStatus {
  phone_e164: string | null
  verified: boolean
  can_text_codes: boolean
}

/** The service's row as it came; only `os` is filled in. */
export interface AccountDevice {
  device_id: string
  device_name?: string | null
  platform?: string | null
  os: string | null
  /** This computer. */
  current?: boolean
  /** "waiting", "approved", "replaced" or "revoked"; older services send none. */
  status?: string | null
  usable?: boolean
  holds_links?: boolean
  superseded_at?: string | null
  last_seen_at?: string | null
  pending_request?: { request_id: string; created_at?: string | null } | null
}

export interface DeletionRequest {
  requested_at: string | null
}

export interface DeletionStatus {
  request: DeletionRequest | null
  owner_of: { name: string }[]
}

export interface CloseRequest {
  requested_at: string | null
  /** "closed" once the request was carried out. */
  status: string | null
  closed_at: string | null
  numbers_released_on: string | null
  export_until: string | null
}

export interface TwoStepMember {
  user_id: string
  name: string
  avatar_url: string | null
  you: boolean
  two_step: { enrolled: boolean; method: string | null }
}

export interface ActivityItem {
  id: string
  kind: string
  /** Without a name, the service itself. */
  actor: { user_id: string | null; name: string | null }
  target: { user_id: string | null; name: string | null; email: string | null; role: string | null }
  device: { name: string | null; kind: string | null } | null
  removed_count: number
  created_at: string | null
}

export interface ActivityPage {
  items: ActivityItem[]
  /** What to ask for to get the next older page. */
  next_before: string | null
}

export const PHOTO_TYPES = ['image/png', 'image/jpeg', 'image/webp']
const MAX_PHOTO_BYTES = 2 * 1024 * 1024

/** Why a file can't be a profile photo, or null. */
export function photoProblem(type: string, size: number): string | null {
  if (!PHOTO_TYPES.includes(type)) return 'Use a PNG, JPG or WEBP photo.'
  return size > MAX_PHOTO_BYTES ? 'Photos can be up to 2 MB.' : null
}
