import { createStore } from '#renderer/data/kept/createStore.ts'
import { onReset } from '#renderer/data/kept/resets.ts'

import {
  addressFor,
  addressText,
  buildE911Cache,
  parseE911Cache,
  type AddressList,
  type E911AddressCache,
} from './e911Cache.ts'

const STORAGE_KEY = 'kivo.e911Addresses'
const REFRESH_EVERY_MS = 300_000

/** Without local storage the copy still serves from memory. */
function withStorage<Result>(work: (storage: Storage) => Result): Result | null {
  try {
    return work(localStorage)
  } catch {
    return null
  }
}

const copy = createStore(parseE911Cache(withStorage((storage) => storage.getItem(STORAGE_KEY))), { keep: true })
/** Only this refresh may write. A forced one or `clear` takes its place, so that a late answer is dropped. */
let running: Promise<void> | null = null

function write(cache: E911AddressCache) {
  withStorage((storage) => storage.setItem(STORAGE_KEY, JSON.stringify(cache)))
  copy.set(cache)
}

/** Never rejects; the copy stays as it was when the service can't be read. */
function refresh({ force = false } = {}): Promise<void> {
  if (!force && running) return running
  if (!force && Date.now() - (copy.get()?.at ?? 0) < REFRESH_EVERY_MS) return Promise.resolve()
  // An address has changed: if this read fails, the next one mustn't take the copy for current.
  if (force) copy.set((old) => old && { ...old, at: 0 })
  const { lineControls } = window.kivo
  const own: Promise<void> = Promise.all([lineControls.emergencyAddresses(), lineControls.all()])
    .catch(() => [null, []] as const)
    .then(([list, lines]) => {
      if (running !== own) return
      running = null
      if (list) write(buildE911Cache(list, lines))
    })
  return (running = own)
}

/** Takes the default address from a list that another screen has just read. */
function noteList(list: AddressList | null): void {
  if (!list) return
  const before = copy.get()
  const practice = addressText(list, list.default_id)
  write({ lines: {}, at: 0, ...before, practice })
  // The lines that follow the default still have the old one.
  if (before && before.practice !== practice) void refresh({ force: true })
}

function clear(): void {
  running = null
  withStorage((storage) => storage.removeItem(STORAGE_KEY))
  copy.set(null)
}

// Whoever has lost their keys can still call 911.
onReset((samePractice) => samePractice || clear())

/** This computer's copy of the practice's 911 addresses, so that an emergency call never waits for the service. */
export const e911Addresses = {
  forLine: (lineId: string | null) => addressFor(copy.get(), lineId),
  subscribe: copy.subscribe,
  refresh,
  noteList,
}
