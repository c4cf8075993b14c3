import { chromium, type Page } from 'playwright-core'
import { onTestFinished } from 'vitest'

import { soon } from './steps.ts'

/** Opens a page in the browser of someone outside the practice. */
export async function clientBrowser(url: string, args: string[] = []): Promise<Page> {
  const browser = await chromium.launch({ executablePath: '/usr/bin/chromium', args: ['--no-sandbox', ...args] })
  onTestFinished(() => browser.close())
  const page = await browser.newPage()
  page.setDefaultTimeout(soon.timeout)
  await page.goto(url)
  return page
}
