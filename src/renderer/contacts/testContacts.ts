/*
 * Supplies a filled-in contact record for tests, with one phone number that they can share.
 */
import type { PersonRecord } from '#shared/clients/contacts.ts'

export const TEST_PHONE = '+15035550142'

/**
 * Overrides are spread last, so a given list replaces the default.
 */
export const testContact = (fields: Partial<PersonRecord> = {}): PersonRecord => ({
  person_id: 'maya',
  rev: 1,
  key_version: 1,
  updated_at: '',
  v: 1,
  first_name: 'Maya',
  last_name: 'Chen',
  phones: [TEST_PHONE],
  emails: [],
  status: 'contacted',
  status_changed_at: '',
  status_source: 'person',
  tags: [],
  assigned_to: null,
  notes: '',
  source: null,
  created_at: '',
  ...fields,
})
