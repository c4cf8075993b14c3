/*
 * Runs the attachment service against a real temporary folder, while stubs stand in for the
 * system's opener and the save dialog and record what they were asked. One helper builds the
 * folder and the service for each case and removes the folder afterwards. The dialog counts as
 * cancelled until a test chooses a name.
 */
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { expect, onTestFinished, test, vi } from 'vitest'

import { openPrivately, opensSafely, removeOpenedFiles } from '#main/core/desktop/openPrivately.ts'
import { startSaving } from '#main/core/desktop/startSaving.ts'
import { untilUnlocked } from '#main/core/lateBound.ts'
import { installTestRuntime } from '#main/core/testRuntime.ts'
import { receivedFileName } from '#shared/files/receivedFileName.ts'

import { createAttachments } from './attachments.ts'

function attachments() {
  const temp = mkdtempSync(join(tmpdir(), 'kivo-attachments-'))
  onTestFinished(() => rmSync(temp, { recursive: true, force: true }))
  const opened: string[] = []
  const asked: string[] = []
  let answer: string | null = null
  vi.spyOn(untilUnlocked, 'run').mockResolvedValue(false)
  installTestRuntime({
    temp,
    shell: {
      openExternal: async (path: string) => void opened.push(path),
      chooseSavePath: async ({ name }: { name: string }) => {
        asked.push(name)
        return answer
      },
    },
  })
  const service = createAttachments({ openPrivately, opensSafely, startSaving, info: () => {}, error: () => {} })
  // The assignment inside choose also yields its value, so a test gets back the full path that the
  // dialog will answer with.
  return { ...service, temp, opened, asked, choose: (name: string) => (answer = join(temp, name)) }
}

const data = Buffer.from('a card').toString('base64')

test('a picture opens from a private copy, which is gone when Kivo quits', async () => {
  const { openAttachment, opened, temp } = attachments()
  expect(await openAttachment(data, 'image/jpeg', '../my scan (1).JPG')).toEqual({ opened: true })
  const [path = ''] = opened
  // The slash, the spaces and the parentheses each become an underscore, so a name with ../ in it
  // can't climb out of the folder.
  expect(path).toMatch(/kivo-attachments\/\d+_\.\._my_scan__1_\.JPG$/)
  expect([readFileSync(path, 'utf8'), statSync(path).mode & 0o777]).toEqual(['a card', 0o600])
  removeOpenedFiles()
  expect(existsSync(join(temp, 'kivo-attachments'))).toBe(false)
})

// The type is image/jpeg for all of these, so the name alone must decide. The last one has jpg
// only in its folder part.
test.each(['invoice.pdf.exe', 'photo.jpg.', 'page.html', 'card.lnk', 'sheet.xlsm', 'logo.svg', 'jpg/run.command'])(
  '%s is saved where the person wants it, and never opened',
  async (name) => {
    const { openAttachment, opened, asked, temp, choose } = attachments()
    expect(await openAttachment(data, 'image/jpeg', name)).toEqual({ opened: false, saved: false })
    const path = choose('kept')
    expect(await openAttachment(data, 'image/jpeg', name)).toEqual({ opened: false, saved: true, path })
    // Finding nothing but the kept file also proves that no private copy was written on the way.
    expect([opened, asked[0], readdirSync(temp)]).toEqual([[], receivedFileName(name), ['kept']])
  },
)

test('a file that can’t be written is not reported as saved', async () => {
  const { saveAttachment, choose } = attachments()
  // There is no folder called missing, so the write itself fails.
  choose('missing/kept.pdf')
  await expect(saveAttachment(data, 'application/pdf', '')).rejects.toThrow('Failed to save attachment')
  await expect(saveAttachment('', 'application/pdf', '')).rejects.toThrow('Invalid attachment data')
})
