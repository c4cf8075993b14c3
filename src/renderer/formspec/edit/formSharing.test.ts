/*
 * Checks how typed addresses, origins, recipients and button colours turn into what is shown when
 * a form is shared. The tables pair an input with its expected result.
 */
import { expect, test } from 'vitest'

import { buildDefaultTheme } from '#shared/formspec/formDefaults.ts'

import { domainFromInput, formButtonColor, goesTo, hasOrigin, originForDomain, whereUsed } from './formSharing.ts'

test.each([
  [' HTTP://www.Willow.example:8080/contact ', 'willow.example'],
  ['bücher.example', 'xn--bcher-kva.example'],
  ['willow', null],
  ['javascript:alert(1)', null],
  ['', null],
])('domainFromInput(%j) is %j', (typed, domain) => expect(domainFromInput(typed)).toBe(domain))

test('an origin matches with or without "www.", but never across schemes', () => {
  const allowed = [originForDomain('WWW.Willow.example/about')]
  expect(['https://www.willow.example', 'http://willow.example'].map((origin) => hasOrigin(allowed, origin))).toEqual([
    true,
    false,
  ])
})

const sites = ['https://www.a.example', 'https://b.example', 'https://c.example']

// A disabled form in no packet is a draft even with sites, and a website wins over a packet.
test.each([
  [{ is_enabled: false, allowed_origins: sites }, 'Draft · not used yet'],
  [{ allowed_origins: sites, packet_count: 1 }, 'Website · a.example and 2 more'],
  [{ is_enabled: false, packet_count: 1 }, 'In 1 packet'],
  [{}, 'Not shared yet'],
])('whereUsed(%j) reads %j', (form, text) => {
  expect(whereUsed({ is_enabled: true, packet_count: 0, allowed_origins: [], hosted_url: null, ...form }).text).toBe(
    text,
  )
})

test('goesTo keeps a title, falls back on the address, and names nobody who left', () => {
  const recipients = ['Dr. Ana Ruiz', 'Ben Ode', null].map((name) => ({
    id: '',
    name,
    email: 'desk@a.example',
    active: true,
  }))
  // "Dr." ends in a dot, so the next word is kept. The missing name gives way to the address
  // before the @.
  expect(goesTo({ recipient_mode: 'selected', recipients })).toBe('Dr. Ana, Ben, desk')
  const left = recipients.map((one) => ({ ...one, active: false }))
  expect(goesTo({ recipient_mode: 'selected', recipients: left })).toBe('Nobody')
})

test('only a six-digit colour other than the starting one counts as chosen', () => {
  const chosen = (color: string) => formButtonColor({ ...buildDefaultTheme(), button: { color } })
  // The starting colour is recognised in lower case too, and a chosen one comes back with its case
  // kept.
  expect(['#2fb5a8', '#abc', '#11223344', '#a1B2c3'].map(chosen)).toEqual([null, null, null, '#a1B2c3'])
})
