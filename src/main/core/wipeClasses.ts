import { createPurgeRegistry } from './erasure/purgeRegistry.ts'

// Every feature names here, in a line of its own, the files and meta keys that it keeps; tables name their class where
// they are created. A table that nobody named counts as practice data, a meta key that nobody named outlives sign-out.
const registry = createPurgeRegistry()
const { registerTable, registerMetaKeys, registerFile } = registry
export const { table, tableClass, registeredTables, keptRowsOf, metaKeyClass, metaPrefixesOf, filesOf, onFilePurged } =
  registry

// The sign-out mark outlives the purge, so that the next start finishes an erase that was interrupted.
registerTable('meta', 'device', { keepWhere: "key IN ('schema_version', 'ring_only_signed_out')" })
// Created on first use, by their services.
registerTable('pin_lock', 'device')
registerTable('unlock_attempts', 'device')
registerTable('line_feed_open_items', 'practice')

export const PEOPLE_META_KEYS = {
  cursor: registerMetaKeys('people_cursor:', 'practice'),
  parser: registerMetaKeys('people_parser_version:', 'practice'),
  skipped: registerMetaKeys('people_skipped:', 'practice'),
  merge: registerMetaKeys('people_merge:', 'practice'),
  consent: registerMetaKeys('people_consent:', 'practice'),
}
export const DELETED_CONTACTS_META_KEY = registerMetaKeys('contact_deleted:', 'practice')
export const CONTACT_LINES_META_KEY = registerMetaKeys('contact_lines:', 'practice')
export const TEAM_CHAT_META_KEYS = {
  feedCursor: registerMetaKeys('team_feed_cursor:', 'practice'),
  passedOver: registerMetaKeys('team_feed_passed_over:', 'practice'),
}
export const UNSETTLED_META_KEY = registerMetaKeys('unsettled:', 'practice')
export const FEED_NEWEST_META_KEY = registerMetaKeys('line_feed_newest:', 'practice')
export const FEED_HISTORY_META_KEY = registerMetaKeys('line_feed_history:', 'practice')
export const CALLABLE_LINES_META_KEY = registerMetaKeys('callable_lines:', 'practice')
export const CALLS_REFUSED_META_KEY = registerMetaKeys('calls_refused:', 'practice')
// A sign-out must not leave the number with nobody on it.
export const ORDERED_LINE_META_KEY = registerMetaKeys('ordered_line:', 'device')
// As ids without content, like the submissions' marks.
export const UNTOLD_JOURNEYS_META_KEY = registerMetaKeys('untold_journeys:', 'device')
export const PAYMENTS_META_KEYS = { cacheOwner: registerMetaKeys('payments_cache_owner:', 'practice') }

// A damaged database is kept for support, until the practice's data has to go.
for (const ending of ['', '-wal']) registerFile(`kivo-line.db.bad${ending}`, 'practice')
export const FORMS_DRAFTS_FILE = registerFile('forms-drafts.json', 'practice')
export const EMAIL_DRAFTS_FILE = registerFile('email-drafts.json', 'practice')
registerFile('email-drafts.json.tmp', 'practice')
export const EMERGENCY_REPORTS_FILE = registerFile('emergency-reports.json', 'practice')
export const EMERGENCY_POLICY_FILE = registerFile('emergency-policy.json', 'practice')
export const KEY_BACKUP_FILE = registerFile('key-backup.json', 'device')
registerFile('key-backup.json.bad', 'device')
export const ADDRESS_KEY_PINS_FILE = registerFile('address-key-pins.json', 'device')
registerFile('address-key-pins.json.tmp', 'device')
registerFile('address-key-pins.json.bad', 'device')
export const DEVICE_APPROVAL_PINS_FILE = registerFile('device-approval-pins.json', 'device')
registerFile('device-approval-pins.json.bad', 'device')
export const LOCAL_SETTINGS_FILE = registerFile('local-settings.json', 'device')
export const COMPUTER_PREFS_FILE = registerFile('computer-prefs.json', 'device')
export const AUDIO_PREFS_FILE = registerFile('audio-prefs.json', 'device')
export const REVOKE_PENDING_FILE = registerFile('revoke-pending.json', 'device')
export const SWITCH_PENDING_FILE = registerFile('switch-pending.json', 'device')
export const PAGE_STORAGE_FILE = registerFile('page-storage.bin', 'session')
// The page that was open may name a client's number.
export const RELAUNCH_STATE_FILE = registerFile('relaunch-window.json', 'session')
export const BUS_REMOVED_FILE = registerFile('kivo-bus-removed', 'device')
export const ATTACHMENTS_FOLDER = registerFile('kivo-attachments', 'session', { base: 'temp' })
export const CALENDAR_FILES_FOLDER = registerFile('kivo-appointments', 'session', { base: 'temp' })
export const BAA_FOLDER = registerFile('kivo-baa', 'session', { base: 'temp' })
