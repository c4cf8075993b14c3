import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'

import { expect, test } from 'vitest'

import { areas } from '#shared/ipcChannels/index.ts'

/** Screens are given this area whole, as `DomainsApi`, so their calls don't name it. */
const GIVEN_WHOLE = 'emailDomains.'

/** Methods that no screen calls, and why they stay. */
const KEPT = {
  'calls.crisisCallback': 'no page asks the service yet to call a person in crisis back',
  'deviceLinks.signingWarnings': 'no page says yet whose new computers get no keys',
  'offlineLimit.check': 'no page asks yet whether payments and email still open offline',
  'pin.set': 'the lock screen takes a PIN, which no page sets yet',
  'pin.clear': 'as above',
  ...Object.fromEntries(
    `approveStepUp askOwner cancel clientDisputed copyLink create edit evidencePdf keep openInStripe paidOtherWay
      paidOtherWayUndo receiptPdf refund resendReceipt sendPlan undo wrongRecipient`
      .split(/\s+/)
      .map((method) => [`payments.${method}`, 'no page makes or refunds a payment request yet']),
  ),
}

function methodsOf(area: object, areaName = ''): string[] {
  return Object.entries(area).flatMap(([name, entry]: [string, object]) => {
    if (name === 'unbridged') return []
    return 'kind' in entry ? `${areaName}.${name}` : methodsOf(entry, name)
  })
}

/** A screen calls a method by its whole name, or it holds the area under another name and then any word may be a call. */
function calledIn(source: string): string[] {
  const screen = source.replaceAll(/^\s*(\/\/|\/?\*).*$/gm, '')
  const named = [...screen.matchAll(/(\w+)(?=\??\s*\.\s*(\w+))/g)].map(([, area, method]) => `${area}.${method}`)
  const held = [...screen.matchAll(/\bkivo(?:\.\w+)?\.(\w+)\b(?!\??\s*\.)/g)].map(([, area]) => area)
  const words = held.length > 0 ? (screen.match(/\w+/g) ?? []) : []
  return [...named, ...held.flatMap((area) => words.map((word) => `${area}.${word}`))]
}

test('every method of the bridge is called by a screen, or kept for a reason', () => {
  const folder = join(import.meta.dirname, '../src/renderer')
  const screens = readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter((name) => /\.tsx?$/.test(name) && !name.includes('.test.'))
    .map((name) => readFileSync(join(folder, name), 'utf8'))
  const called = new Set(screens.flatMap(calledIn))
  const uncalled = methodsOf(areas).filter((method) => !called.has(method) && !method.startsWith(GIVEN_WHOLE))
  expect(uncalled.toSorted()).toEqual(Object.keys(KEPT).toSorted())
})
