import type { Database } from 'better-sqlite3'

import { recordOf, textOrNull } from '#shared/values/read.ts'

import { addColumnIfMissing } from './migration.ts'

/** People who share a computer each get a device identity of their own; those from before belong to the last person. */
export function assignDeviceKeyOwners(db: Database): void {
  addColumnIfMissing(db, 'device_keys', 'owner_sub', 'TEXT')
  const valueOf = db.prepare<[string], string | null>('SELECT value FROM meta WHERE key = ?').pluck()
  const subIn = (key: string) => subOfRecord(valueOf.get(key))
  const owner = valueOf.get('device_identity_check') ? null : (subIn('last_sign_in') ?? subIn('last_session_identity'))
  if (owner) db.prepare('UPDATE device_keys SET owner_sub = ? WHERE owner_sub IS NULL').run(owner)
  db.prepare("DELETE FROM meta WHERE key = 'device_identity_check'").run()
}

function subOfRecord(json: string | null | undefined): string | null {
  try {
    return textOrNull(recordOf(JSON.parse(json ?? '')).sub)
  } catch {
    return null
  }
}
