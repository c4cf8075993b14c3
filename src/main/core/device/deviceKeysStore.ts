import type { Database } from 'better-sqlite3'

export interface DeviceRow {
  device_id: string
  practice_id: string
  public_key_b64: string | null
  owner_sub: string | null
}

/** The device identities of this computer: one for each practice and person. A null owner means an unclaimed one. */
export function createDeviceKeysStore(getDb: () => Database) {
  return {
    find: (practiceId: string, owner: string | null): DeviceRow | null =>
      getDb()
        .prepare<[string, string | null], DeviceRow>(
          "SELECT * FROM device_keys WHERE practice_id = ? AND owner_sub IS ? AND status = 'active' ORDER BY rowid",
        )
        .get(practiceId, owner) ?? null,

    all: (): DeviceRow[] => getDb().prepare<[], DeviceRow>('SELECT * FROM device_keys').all(),

    /** Without a practice, those of all. */
    ofOwner: (owner: string | null, practiceId: string | null): DeviceRow[] =>
      getDb()
        .prepare<[{ owner: string | null; practiceId: string | null }], DeviceRow>(
          `SELECT * FROM device_keys
            WHERE owner_sub IS @owner AND (@practiceId IS NULL OR practice_id = @practiceId)`,
        )
        .all({ owner, practiceId }),

    insert: ({ device_id, practice_id, public_key_b64, owner_sub }: DeviceRow, createdAt: number): void => {
      getDb()
        .prepare(
          `INSERT INTO device_keys (device_id, practice_id, key_id, public_key_b64, created_at, status, owner_sub)
            VALUES (?, ?, NULL, ?, ?, 'active', ?)`,
        )
        .run(device_id, practice_id, public_key_b64, createdAt, owner_sub)
      // The service links this identity, so it must not depend on the journal alone.
      if (!getDb().inTransaction) getDb().pragma('wal_checkpoint(PASSIVE)')
    },

    remove: (deviceId: string): void => {
      getDb().prepare('DELETE FROM device_keys WHERE device_id = ?').run(deviceId)
    },

    /** Gives an unclaimed identity to a person; false when it already belongs to someone. */
    claim: (deviceId: string, owner: string): boolean =>
      getDb()
        .prepare('UPDATE device_keys SET owner_sub = ? WHERE device_id = ? AND owner_sub IS NULL')
        .run(owner, deviceId).changes > 0,

    setKeyId: (practiceId: string, deviceId: string, keyId: string): void => {
      getDb()
        .prepare('UPDATE device_keys SET key_id = ? WHERE practice_id = ? AND device_id = ?')
        .run(keyId, practiceId, deviceId)
    },
  }
}

export type DeviceKeysStore = ReturnType<typeof createDeviceKeysStore>
