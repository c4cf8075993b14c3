// Finds, downloads and installs releases. A release is a ZIP archive of the built folder, described by a signed record.
import { createHash, createPublicKey, verify } from 'node:crypto'
import { createReadStream, createWriteStream, openAsBlob } from 'node:fs'
import { mkdir, open, readdir, readFile, rename, rm, rmdir, stat } from 'node:fs/promises'
import { get as httpGet } from 'node:http'
import { get as httpsGet } from 'node:https'
import { basename, dirname, join, sep } from 'node:path'
import { type Readable, Transform, Writable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { pathToFileURL } from 'node:url'

import { BlobReader, type Entry, ZipReader } from '@zip.js/zip.js'

import { VERSIONS } from './installation.ts'

const RECORD = 'latest.json'
const RECORD_BYTES = 64 * 1024
const SILENCE_MS = 30_000
const PROGRESS_MS = 250
const FILES_AT_ONCE = 16
const MANIFEST = 'package.json'
/** In each version, its files with their sizes. */
const FILES = 'files.json'
/** Long after each running copy has found the update and restarted. */
const KEPT_MS = 14 * 24 * 3_600_000

export interface ReleaseRecord {
  /** The feed's name, so that no computer takes another platform's release. */
  channel: string
  version: string
  notes: string
  file: string
  size: number
  sha256: string
}

export type UpdateEvent =
  | { kind: 'checking' }
  | { kind: 'available' | 'downloaded'; version: string; notes: string }
  | { kind: 'none'; version: string }
  | { kind: 'progress'; percent: number; transferred: number; total: number; bytesPerSecond: number }
  | { kind: 'error'; error: unknown }

export interface UpdateClient {
  on: (listener: (event: UpdateEvent) => void) => void
  /** Settles once the feed has been read. A newer release then downloads by itself. */
  check: (feed: string) => Promise<void>
  /** Makes the downloaded release the one that starts next. False if that takes an administrator, and none agreed. */
  install: () => Promise<boolean>
}

/** For an installation that its user can't write. */
interface Administrator {
  isNeeded: () => Promise<boolean>
  /** Where releases wait meanwhile. */
  folder: string
  /** Has a process with more rights install the release of that feed; see `installRelease`. */
  install: (feed: string) => Promise<unknown>
}

/** Whether the version in that folder starts on this computer; rejects with the reason if not. */
type CheckVersion = (folder: string) => Promise<unknown>

export interface UpdateClientOptions {
  /** The folder that `node` is started with; see `installationOf`. */
  installation: string
  channel: string
  version: string
  /** Ed25519, as base64 of its SPKI form. */
  publicKey: string
  isNewer: (one: string, other: string) => boolean
  checkVersion: CheckVersion
  administrator?: Administrator
}

/** What the signature covers. */
export const signedText = ({ channel, version, notes, file, size, sha256 }: ReleaseRecord): string =>
  JSON.stringify([channel, version, notes, file, size, sha256])

/** A release is signed, so its transport needn't be trusted; only a feed on this computer goes without TLS all the same. */
async function fetchFrom(address: string): Promise<Readable> {
  const url = new URL(address)
  if (url.protocol === 'file:') return createReadStream(url)
  const isLocal = ['127.0.0.1', 'localhost', '[::1]'].includes(url.hostname)
  if (url.protocol !== 'https:' && !isLocal) throw new Error('The feed needs HTTPS')
  return new Promise((resolve, reject) => {
    const call = (url.protocol === 'https:' ? httpsGet : httpGet)(url, (response) => {
      if (response.statusCode === 200) return resolve(response)
      response.resume()
      reject(new Error(`The feed answered ${response.statusCode}`))
    })
    call.setTimeout(SILENCE_MS, () => call.destroy(new Error('The feed is silent')))
    call.on('error', reject)
  })
}

async function textFrom(address: string): Promise<string> {
  const parts: Buffer[] = []
  let size = 0
  for await (const part of await fetchFrom(address)) {
    parts.push(part as Buffer)
    size += (part as Buffer).length
    if (size > RECORD_BYTES) throw new Error('The release record is too long')
  }
  return Buffer.concat(parts).toString()
}

function recordFrom(text: string, publicKey: string): ReleaseRecord {
  const { signature, ...record } = JSON.parse(text) as ReleaseRecord & { signature: string }
  const key = createPublicKey({ key: Buffer.from(publicKey, 'base64'), format: 'der', type: 'spki' })
  if (!verify(null, Buffer.from(signedText(record)), key, Buffer.from(signature, 'base64')))
    throw new Error('The release record isn’t signed by us')
  return record
}

const isPlainName = (name: string) => /^[\w@+-][\w@.+-]*$/.test(name)

async function unpackEntry(entry: Entry, folder: string): Promise<void> {
  const path = join(folder, entry.filename)
  if (!path.startsWith(join(folder, sep))) throw new Error('The archive has a path that leaves its folder')
  if (entry.directory) return void (await mkdir(path, { recursive: true }))
  await mkdir(dirname(path), { recursive: true })
  // A release that a power cut left half written must not look whole.
  const file = createWriteStream(path, { flush: true })
  await entry.getData(Writable.toWeb(file), { useWebWorkers: false, checkSignature: true })
}

async function unpack(archive: string, folder: string): Promise<void> {
  const zip = new ZipReader(new BlobReader(await openAsBlob(archive)))
  const entries = await zip.getEntries()
  // Each file waits for the disk, so several are written at once.
  const unpackNext = async (): Promise<void> => {
    for (let entry = entries.shift(); entry; entry = entries.shift()) await unpackEntry(entry, folder)
  }
  const files = entries
    .filter(({ directory, filename }) => !directory && filename !== FILES)
    .map((one) => [one.filename, one.uncompressedSize])
  await Promise.all(Array.from({ length: FILES_AT_ONCE }, unpackNext))
  await zip.close()
  await replaceFile(join(folder, FILES), JSON.stringify(files))
}

/**
 * Whoever installs it with more rights trusts only what is signed, so the archive and its record take the place of the
 * unpacked files.
 */
async function keepSigned(folder: string, archive: string, { file, size }: ReleaseRecord, signed: string) {
  await rm(folder, { recursive: true })
  await mkdir(folder)
  await rename(archive, join(folder, file))
  await replaceFile(join(folder, RECORD), signed)
  const files = [
    [file, size],
    [RECORD, Buffer.byteLength(signed)],
  ]
  await replaceFile(join(folder, FILES), JSON.stringify(files))
}

const filesOf = async (folder: string) =>
  JSON.parse(await readFile(join(folder, FILES), 'utf8')) as [name: string, size: number][]

const manifestOf = async (folder: string) =>
  JSON.parse(await readFile(join(folder, MANIFEST), 'utf8')) as { main: string }

/** A release may wait for days until it is installed, and lose a file to a cleaning program meanwhile. */
async function isWhole(folder: string): Promise<boolean> {
  try {
    const files = await filesOf(folder)
    const found = await Promise.all(files.map(async ([name]) => (await stat(join(folder, name))).size))
    return files.every(([, size], at) => found[at] === size)
  } catch {
    return false
  }
}

/** Whenever the computer stops, the old content or the new one is there. */
async function replaceFile(path: string, text: string): Promise<void> {
  const beside = `${path}.new`
  const file = await open(beside, 'w')
  await file.writeFile(text)
  await file.sync()
  await file.close()
  await rename(beside, path)
}

export function createUpdateClient(options: UpdateClientOptions) {
  const { installation, channel, version, publicKey, isNewer, checkVersion, administrator } = options
  const versions = join(installation, VERSIONS)
  let listener: (event: UpdateEvent) => void = () => {}
  let downloading = false
  let ready: { folder: string; by: Administrator | undefined } | null = null
  /** A release that this computer can't run. It isn't fetched again in this run. */
  let unfit: string | null = null

  async function download(record: ReleaseRecord, feed: string, archive: string): Promise<void> {
    const hash = createHash('sha256')
    const started = Date.now()
    let [transferred, told] = [0, 0]
    const count = new Transform({
      transform(part: Buffer, _encoding, done) {
        hash.update(part)
        transferred += part.length
        const now = Date.now()
        if (now - told >= PROGRESS_MS || transferred === record.size) {
          told = now
          const percent = (transferred / record.size) * 100
          const bytesPerSecond = Math.round((transferred * 1000) / Math.max(1, now - started))
          listener({ kind: 'progress', percent, transferred, total: record.size, bytesPerSecond })
        }
        done(transferred > record.size ? new Error('The release is longer than announced') : null, part)
      },
    })
    await pipeline(await fetchFrom(`${feed}/${record.file}`), count, createWriteStream(archive))
    if (transferred !== record.size || hash.digest('hex') !== record.sha256)
      throw new Error('The release isn’t the one that was announced')
  }

  async function fetchRelease(record: ReleaseRecord, signed: string, feed: string): Promise<void> {
    const { version: to, notes } = record
    listener({ kind: 'available', version: to, notes })
    const by = (await administrator?.isNeeded()) ? administrator : undefined
    const place = by?.folder ?? versions
    const folder = join(place, to)
    const fresh = join(place, `.new-${to}`)
    const archive = `${fresh}.zip`
    try {
      // The folder gets its name only once it is whole.
      if (!(await isWhole(folder))) {
        await rm(by ? place : folder, { recursive: true, force: true })
        await mkdir(place, { recursive: true })
        await rm(fresh, { recursive: true, force: true })
        await download(record, feed, archive)
        await unpack(archive, fresh)
        unfit = record.version
        await checkVersion(fresh)
        unfit = null
        if (by) await keepSigned(fresh, archive, record, signed)
        await rename(fresh, folder)
      }
      ready = { folder, by }
      listener({ kind: 'downloaded', version: to, notes })
    } finally {
      await rm(archive, { force: true })
      await rm(fresh, { recursive: true, force: true })
    }
  }

  async function check(feed: string): Promise<void> {
    listener({ kind: 'checking' })
    const signed = await textFrom(`${feed}/${RECORD}`)
    const record = recordFrom(signed, publicKey)
    if (record.channel !== channel) throw new Error('The release is for another platform')
    if (!isPlainName(record.version) || !isPlainName(record.file)) throw new Error('The release record is malformed')
    if (!isNewer(record.version, version) || record.version === unfit)
      return listener({ kind: 'none', version: record.version })
    if (downloading) return
    downloading = true
    fetchRelease(record, signed, feed)
      .catch((error: unknown) => listener({ kind: 'error', error }))
      .finally(() => (downloading = false))
  }

  /** The one file that says which version starts is replaced whole, so a kill at any moment leaves one that runs. */
  async function install(): Promise<boolean> {
    if (!ready) throw new Error('No release is ready')
    const { folder, by } = ready
    if (!(await isWhole(folder))) {
      ready = null
      throw new Error('The release has lost a file')
    }
    const start = `${VERSIONS}/${basename(folder)}/`
    if (by) {
      // Somebody else on this computer may have installed it already.
      if ((await manifestOf(installation)).main.startsWith(start)) return true
      return by.install(pathToFileURL(folder).href).then(
        () => true,
        () => false,
      )
    }
    const inside = await manifestOf(folder)
    await replaceFile(join(installation, MANIFEST), JSON.stringify({ ...inside, main: start + inside.main }))
    return true
  }

  return {
    on: (heard: typeof listener) => {
      listener = heard
    },
    check,
    install,
  } satisfies UpdateClient
}

/** Installs the newer release of a feed at once. An administrator's process does this for a person without the right to. */
export async function installRelease(options: UpdateClientOptions, feed: string): Promise<void> {
  const client = createUpdateClient(options)
  await new Promise<void>((resolve, reject) => {
    client.on((event) => {
      if (event.kind === 'downloaded') resolve()
      if (event.kind === 'error') reject(event.error as Error)
      if (event.kind === 'none') reject(new Error('No newer release is there'))
    })
    client.check(feed).catch(reject)
  })
  await client.install()
}

/**
 * Removes the versions that a newer one has replaced, and nothing else that lies beside them. Somebody else on this computer
 * may still run the one before, which loads its parts as it needs them, so they stay until everybody has restarted.
 */
export async function removeOldVersions(installation: string, resources: string, now: number): Promise<void> {
  if (resources === installation) return
  const folder = join(installation, VERSIONS)
  const names = await readdir(folder)
  const found = await Promise.all(names.map(async (name) => ({ name, at: (await stat(join(folder, name))).mtimeMs })))
  const versions = found.toSorted((one, other) => one.at - other.at)
  /** Whether the version before the one at this place has been replaced for long enough. */
  const hasLongReplaced = (place: number) => now - (versions[place]?.at ?? now) >= KEPT_MS
  const old = versions.filter(({ name }, place) => name !== basename(resources) && hasLongReplaced(place + 1))
  for (const { name } of old) await rm(join(folder, name), { recursive: true, force: true })

  if (!hasLongReplaced(0)) return
  // The first version lies in the installation's folder itself, which may hold other things too.
  const first = await filesOf(installation).catch(() => [])
  for (const [name] of first) if (name !== MANIFEST) await rm(join(installation, name), { force: true })
  const folders = new Set(first.flatMap(([name]) => foldersAround(name)))
  for (const name of [...folders].toSorted((one, other) => other.length - one.length))
    await rmdir(join(installation, name)).catch(() => {})
  await rm(join(installation, FILES), { force: true })
}

/** "a/b/c.js" lies in "a/b" and "a". */
function foldersAround(name: string): string[] {
  const folder = dirname(name)
  return folder === '.' ? [] : [folder, ...foldersAround(folder)]
}
