/*
 * Runs `receivedFileName` over a table of hostile and ordinary names and compares each result
 * exactly; `why` becomes the test's title, so a failing row names the rule it broke.
 */
import { expect, test } from 'vitest'

import { receivedFileName } from './receivedFileName.ts'

test.each([
  { why: 'a mark can’t hide what the file is', name: 'invoice\u202Efdp.exe', gives: 'invoicefdp.exe' },
  { why: 'a name is no path', name: '../a:b\n.pdf', gives: '.._a_b.pdf' },
  { why: 'dots at the end can’t hide it either', name: 'invoice.exe. .', gives: 'invoice.exe' },
  { why: 'other scripts stay as they are', name: 'رزومه\u200Cها.pdf', gives: 'رزومه\u200Cها.pdf' },
])('receivedFileName: $why', ({ name, gives }) => expect(receivedFileName(name)).toBe(gives))
