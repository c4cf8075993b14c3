/*
 * Checks that a job arriving while the old browser is still ending launches no new one until that
 * end has settled. The fake browser's end hangs until the test releases it.
 */
import { setImmediate as tick } from 'node:timers/promises'

import { expect, test, vi } from 'vitest'

import type { BrowserOptions, RunningBrowser } from './launchBrowser.ts'
import { createPdfPrinter } from './pdfPrinter.ts'

test('a PDF asked for while the browser is ending waits for it before starting another', async () => {
  let finishEnding = () => {}
  const browser = {
    connection: { gone: new Promise(() => {}), send: () => Promise.reject(new Error('reached the browser')) },
    end: () => new Promise<void>((ended) => (finishEnding = ended)),
  }
  const launch = vi.fn<() => Promise<RunningBrowser>>(async () => browser as unknown as RunningBrowser)
  const printer = createPdfPrinter({} as BrowserOptions, launch)
  // The failed print leaves the browser running, so there is one to end.
  await printer.htmlToPdf('first').catch(() => {})

  void printer.end()
  const second = printer.htmlToPdf('second')
  // A launch that didn't wait would have been counted by now.
  await tick()
  expect(launch).toHaveBeenCalledTimes(1)
  finishEnding()
  await expect(second).rejects.toThrow('reached the browser')
  expect(launch).toHaveBeenCalledTimes(2)
})
