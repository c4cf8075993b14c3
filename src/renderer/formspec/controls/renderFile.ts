/*
 * Lets someone choose or drop files and keeps them as entries in the form's answer, without
 * uploading anything. Both ways in lead to add, which checks each file against the limits and
 * passes the accepted list to setEntries. That one stores the list, tells the form and redraws,
 * and removing an entry goes through it too. Refused files only lead to a message that hides
 * itself after a few seconds.
 */
import { FILE_COPY } from '#renderer/formspec/formCopy.ts'
import { button, h, redraw } from '#renderer/formspec/page/dom.ts'
import { icon } from '#renderer/formspec/page/icons.ts'
import type { RenderContext } from '#renderer/formspec/page/renderContext.ts'
import type { ElementOf } from '#shared/formspec/formSpec.ts'
import { listOf, recordOf } from '#shared/values/read.ts'
import { dots, fileSize } from '#shared/values/words.ts'

/** The question only collects files. Whoever uploads them may move `status` on. */
export interface FileEntry {
  file: File
  status: 'pending' | 'uploading' | 'done' | 'error'
  progress: number
  error?: string
}

const MESSAGE_MS = 4000

/**
 * The answer can be of any shape, so whatever has no file with a name is dropped. The entries that
 * stay are the same objects, not copies.
 */
export const fileEntriesIn = (value: unknown): FileEntry[] =>
  listOf(value).filter((entry): entry is FileEntry => typeof recordOf(recordOf(entry).file).name === 'string')

export const shortFileSize = (bytes: number): string => (bytes < 1024 ? `${bytes} B` : fileSize(bytes))

function isOfKind({ name, type }: File, kind: string): boolean {
  // The end of the name decides, in any case: "Scan.PDF" fits ".pdf".
  if (kind.startsWith('.')) return `.${name.split('.').at(-1)}`.toLowerCase() === kind.toLowerCase()
  return kind.endsWith('/*') ? type.startsWith(kind.slice(0, -1)) : type === kind
}

function renderEntry({ file, status, progress, error }: FileEntry, remove: () => void) {
  return h(
    'li',
    'kivo-file__item',
    h(
      'div',
      'kivo-file__item-info',
      h('span', 'kivo-file__item-name', file.name),
      h('span', 'kivo-file__item-size', shortFileSize(file.size)),
    ),
    h(
      'div',
      'kivo-file__item-actions',
      status === 'uploading' && h('span', 'kivo-file__item-progress', `${Math.round(progress)}%`),
      status === 'done' && h('span', 'kivo-file__item-done', '✓'),
      status === 'error' && h('span', 'kivo-file__item-error', error || FILE_COPY.failed),
      button({ class: 'kivo-file__item-remove', 'aria-label': FILE_COPY.remove(file.name) }, remove, '×'),
    ),
  )
}

export function renderFile(
  { id, accept = [], max_files: maxFiles = 1, max_size_mb: maxMb = 10 }: ElementOf<'file'>,
  context: RenderContext,
) {
  let entries = fileEntriesIn(context.values[id])
  let messageTimer: ReturnType<typeof setTimeout> | undefined

  const chooser = h('input', {
    type: 'file',
    hidden: true,
    accept: accept.join(',') || undefined,
    multiple: maxFiles > 1,
  })
  const hint = dots(
    accept.join(', ') || FILE_COPY.anyFile,
    FILE_COPY.maxSize(maxMb),
    maxFiles > 1 && FILE_COPY.upTo(maxFiles),
  )
  const dropZone = button(
    'kivo-file__drop-zone',
    () => chooser.click(),
    icon('upload'),
    h('span', 'kivo-file__drop-text', FILE_COPY.drop, h('strong', {}, FILE_COPY.browse)),
    h('span', 'kivo-file__drop-hint', hint),
  )
  const list = h('ul', 'kivo-file__list')
  const message = h('p', { class: 'kivo-file__error', role: 'alert', hidden: true })
  const root = h('div', 'kivo-file', chooser, dropZone, list, message)

  function showMessage(text: string) {
    // An older timer would otherwise hide a newer message too early.
    clearTimeout(messageTimer)
    message.textContent = text
    message.hidden = !text
    // The timer calls this function again with the empty text, which hides the message and starts
    // no further timer.
    if (text) messageTimer = setTimeout(showMessage, MESSAGE_MS, '')
  }

  function drawEntries() {
    redraw(
      list,
      ...entries.map((entry) => renderEntry(entry, () => setEntries(entries.filter((other) => other !== entry)))),
    )
    dropZone.hidden = entries.length >= maxFiles
  }

  function setEntries(next: FileEntry[]) {
    // Has to be read before the redraw, which takes the focused remove button off the page and the
    // focus with it.
    const hadFocus = root.matches(':focus-within')
    entries = next
    // An emptied list is stored as undefined, not as an empty array.
    context.updateValue(id, entries.length > 0 ? entries : undefined)
    drawEntries()
    // The button that had the focus may be gone.
    if (hadFocus) (dropZone.hidden ? list.lastElementChild?.querySelector('button') : dropZone)?.focus()
  }

  function add(files: Iterable<File> | null | undefined) {
    // Works on a copy, so the list on screen changes only in setEntries.
    const next = [...entries]
    let refusal = ''
    for (const file of files ?? []) {
      // The checks run file by file, against what has been taken so far. With a limit of 2, one
      // file held and three chosen, the first is added and the other two are refused. Only the
      // last refusal is shown.
      if (next.length >= maxFiles) refusal = FILE_COPY.tooMany(maxFiles)
      else if (file.size > maxMb * 1024 * 1024) refusal = FILE_COPY.tooLarge(file.name, maxMb)
      else if (accept.length > 0 && !accept.some((kind) => isOfKind(file, kind)))
        refusal = FILE_COPY.wrongType(file.name)
      else next.push({ file, status: 'pending', progress: 0 })
    }
    showMessage(refusal)
    setEntries(next)
  }

  chooser.addEventListener('change', () => {
    // The files must be taken before the value is reset, since the reset empties the chooser's
    // list.
    add(chooser.files)
    // Otherwise choosing the same file again would be no change.
    chooser.value = ''
  })
  for (const type of ['dragover', 'dragleave', 'drop'] as const) {
    dropZone.addEventListener(type, (event) => {
      // Without this on "dragover" the button would accept no drop, and on "drop" the browser
      // might open the file itself.
      event.preventDefault()
      dropZone.classList.toggle('is-dragover', type === 'dragover')
      // Dropped files never pass the chooser's own filter, which is one reason why add checks
      // their kind.
      if (type === 'drop') add(event.dataTransfer?.files)
    })
  }
  // The first drawing doesn't go through setEntries, so showing the question reports no change to
  // the form.
  drawEntries()
  return root
}
