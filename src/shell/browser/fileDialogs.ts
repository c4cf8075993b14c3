import type { FileFilter } from '#shell/api.ts'
import type { Dialogs } from '#shell/desk.ts'

import type { BrowserHost } from './browserHost.ts'
import { SHELL_WORLD } from './guard.ts'

/** Byte for byte: in a header, an apostrophe would end the name. */
const inHeader = (name: string) => Buffer.from(name).toString('hex').replace(/../g, '%$&')

/** The browser's own dialogs: the same way on every system, and the page never learns where a file lies. */
export function createFileDialogs(host: BrowserHost): Pick<Dialogs, 'chooseFiles' | 'chooseSavePath'> {
  /** Runs outside the page's scripts, as if the person had just clicked. */
  async function run(expression: string) {
    const { session, targetId: frameId } = host.mainWindow()
    const { executionContextId: contextId } = await session.send('Page.createIsolatedWorld', {
      frameId,
      worldName: SHELL_WORLD,
    })
    const { result } = await session.send('Runtime.evaluate', {
      expression,
      contextId,
      userGesture: true,
      awaitPromise: true,
    })
    return { session, result }
  }

  async function chooseFiles({ filters, several = false }: { filters: FileFilter[]; several?: boolean }) {
    const accept = filters.flatMap(({ extensions }) => extensions.map((extension) => `.${extension}`)).join()
    const { session, result } = await run(`new Promise((chosen) => {
      const input = Object.assign(document.createElement('input'), ${JSON.stringify({ type: 'file', accept, multiple: several })})
      input.onchange = input.oncancel = () => chosen([...input.files])
      input.click()
    })`)
    const { result: entries } = await session.send('Runtime.getProperties', {
      objectId: result.objectId ?? '',
      ownProperties: true,
    })
    const files = entries.flatMap(({ value }) =>
      value?.className === 'File' && value.objectId ? [value.objectId] : [],
    )
    return Promise.all(files.map(async (objectId) => (await session.send('DOM.getFileInfo', { objectId })).path))
  }

  // Queued: the end of the first dialog would cancel the second.
  let lastSaving: Promise<unknown> = Promise.resolve()
  function chooseSavePath({ name, neutralName }: { name: string; neutralName: string }): Promise<string | null> {
    const saving = lastSaving.then(async () => saveNothing((await host.closesFileDialogs()) ? name : neutralName))
    lastSaving = saving.catch(() => {})
    return saving
  }

  /** The browser asks where to save an empty file, and the caller then writes the real one. */
  async function saveNothing(name: string) {
    const browser = host.connection()
    const url = `${host.mainWindow().options.origin}/.save/${crypto.randomUUID()}`
    const noLongerServed = host.serve(url, {
      headers: { 'Content-Disposition': `attachment; filename*=UTF-8''${inHeader(name)}` },
      body: '',
    })
    let download = ''
    let chosen = (_path: string | null) => {}
    const path = new Promise<string | null>((resolve) => (chosen = resolve))
    void browser.gone.then(() => chosen(null))
    const unheard = [
      browser.on('Browser.downloadWillBegin', (begun) => {
        if (begun.url === url) download = begun.guid
      }),
      browser.on('Browser.downloadProgress', ({ guid, state, filePath }) => {
        if (guid === download && state !== 'inProgress') chosen(state === 'completed' ? (filePath ?? null) : null)
      }),
    ]
    const { session } = host.mainWindow()
    try {
      // Otherwise a page saves nothing.
      await session.send('Page.setDownloadBehavior', { behavior: 'default' })
      await browser.send('Browser.setDownloadBehavior', { behavior: 'default', eventsEnabled: true })
      await run(`Object.assign(document.createElement('a'), { href: '${url}', download: '' }).click()`)
      return await path
    } finally {
      for (const off of [noLongerServed, ...unheard]) off()
      session.tell('Page.setDownloadBehavior', { behavior: 'deny' })
    }
  }

  return { chooseFiles, chooseSavePath }
}
