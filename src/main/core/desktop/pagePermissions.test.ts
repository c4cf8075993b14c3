/*
 * Checks that a refusal in the page's console is logged under the name of its permission, and that
 * other console text is ignored.
 */
import { expect, test } from 'vitest'

import { logRefusedPermissions } from './pagePermissions.ts'

// Only the part before the hyphen is looked for, so "The Clipboard API" gives "clipboard-read".
test.each([
  { text: 'Permissions policy violation: display-capture is not allowed in this document.', logged: 'display-capture' },
  { text: 'Permissions policy violation: Geolocation access has been blocked because of a …', logged: 'geolocation' },
  { text: 'Permissions policy violation: The Clipboard API has been blocked because …', logged: 'clipboard-read' },
  { text: 'camera is not allowed', logged: null },
])('$text', ({ text, logged }) => {
  const warnings: unknown[] = []
  // Calls the listener as soon as it is registered, so the warnings are complete when
  // logRefusedPermissions returns.
  const page = {
    on: (_event: string, hear: (...details: never[]) => void) => (hear as (...d: string[]) => void)('warning', text),
  }
  logRefusedPermissions(page as never, (event, meta) => warnings.push([event, meta]))
  expect(warnings).toEqual(logged ? [['permission_denied', { permission: logged }]] : [])
})
