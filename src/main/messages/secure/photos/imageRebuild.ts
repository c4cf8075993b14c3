/*
 * Connects the image rebuild to a real hidden page: it loads the bridge script, serves a fixed
 * empty document for the page's address, and passes the page's results on to the sandbox. Sleep
 * and quit interrupt the running job.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'

import { onQuit } from '#main/core/quitting.ts'
import { runtime } from '#main/core/runtime.ts'

import { createImageRebuild } from './imageRebuildCore.ts'

const ORIGIN = 'https://image-rebuild.kivo.invalid'
const DOCUMENT = {
  headers: { 'Content-Type': 'text/html; charset=utf-8', 'Content-Security-Policy': "default-src 'none'" },
  body: '<!doctype html><title>rebuild</title>',
}

/** A hidden page has a browser context of its own, in memory, with no permissions and no way to navigate. */
async function openPage() {
  const { shell, resources } = runtime()
  const bridge = await readFile(join(resources, 'bridge/imageRebuild.js'), 'utf8')
  const page = await shell.openHidden({ origin: ORIGIN, bridge, answer: () => DOCUMENT })
  // Registered before the page loads, and removed when it closes, so that replaced pages leave no
  // listeners behind.
  const stopListening = [
    shell.listen('image-rebuild:result', (from, result) => sandbox.handleResult(from.page, result)),
    shell.on('suspend', sandbox.interrupt),
    onQuit(sandbox.interrupt),
  ]
  page.on('closed', () => stopListening.forEach((stop) => stop()))
  try {
    await page.load(`${ORIGIN}/`)
    return page
  } catch (error) {
    page.destroy()
    throw error
  }
}

/**
 * openPage refers to this constant, which works because it runs only once a job needs a page.
 */
const sandbox: ReturnType<typeof createImageRebuild> = createImageRebuild({ openPage, now: () => runtime().now() })

export const { rebuildImage } = sandbox
