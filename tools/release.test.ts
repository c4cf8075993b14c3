/*
 * Runs the release tools and the update client against each other, with real files, processes and
 * HTTP. setUp installs a small program as version 1.0.0 in a temporary folder, signs a release
 * into a feed folder and serves that on a local port. The tests then check, install and start the
 * installation, whose printed output tells which version runs. Refusals are provoked by spoiling
 * the feed after it was signed and before the client checks it. The faults that stop a release
 * before signing are tested without a feed.
 */
import { execFileSync } from 'node:child_process'
import { generateKeyPairSync } from 'node:crypto'
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'

import { BlobWriter, TextReader, ZipWriter } from '@zip.js/zip.js'
import { expect, onTestFinished, test } from 'vitest'

import { installationOf } from '#shell/os/installation.ts'
import { createUpdateClient, installRelease, removeOldVersions, type UpdateEvent } from '#shell/os/updateClient.ts'

import { releaseFault, settingsFault, writeArchive, writeRelease } from './release.js'

const { privateKey, publicKey } = generateKeyPairSync('ed25519')
/**
 * The same form that releaseFault derives from the private key: DER as base64. Another encoding of
 * the same key would not compare equal.
 */
const keyText = publicKey.export({ type: 'spki', format: 'der' }).toString('base64')

function write(folder: string, files: Record<string, string>): void {
  for (const [path, text] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, path)), { recursive: true })
    writeFileSync(join(folder, path), text)
  }
}

const program = (version: string) => ({
  'package.json': JSON.stringify({ name: 'kivo', type: 'module', main: 'main/start.js' }),
  'main/start.js': `console.log('${version}')`,
  'renderer/index.html': version,
  // The native packages bring such files along.
  'node_modules/native/.npmignore': '',
})
/**
 * Node finds the script through "main" in the folder's package.json, so replacing that one file
 * changes what this starts. A program that exits with an error makes it throw.
 */
const start = (installation: string) => execFileSync(process.execPath, [installation], { encoding: 'utf8' }).trim()

/** An installed version 1, and a feed with the release of version 2 or of another one. */
async function setUp({ version = '2.0.0', channel = 'mac', starts = true, writable = true } = {}) {
  const home = mkdtempSync(join(tmpdir(), 'kivo-release-'))
  onTestFinished(() => rmSync(home, { recursive: true, force: true }))
  const [installation, built, feed] = ['kivo', 'built', 'feed'].map((name) => join(home, name)) as [
    string,
    string,
    string,
  ]
  const first = program('1.0.0')
  // The names and sizes that tools/package.js would list. The texts are plain ASCII, so their
  // length is their size in bytes. invoice.pdf is left off the list on purpose: it stands for a
  // user's file that a removal must spare.
  const files = JSON.stringify(Object.entries(first).map(([name, text]) => [name, text.length]))
  write(installation, { ...first, 'files.json': files, 'invoice.pdf': '' })
  // With starts false, the main script is replaced by one that exits with 1. The release is still
  // signed correctly, so only a trial start can reveal it.
  write(built, { ...program(version), ...(!starts && { 'main/start.js': 'process.exit(1)' }) })
  const archive = await writeRelease({ folder: built, out: feed, channel, version, notes: '', privateKey })

  const server = createServer((request, response) => {
    const path = join(feed, request.url ?? '')
    response.writeHead(existsSync(path) ? 200 : 404).end(existsSync(path) ? readFileSync(path) : undefined)
  }).listen(0, '127.0.0.1')
  await new Promise((listening) => server.once('listening', listening))
  onTestFinished(() => void server.close())

  const options = {
    installation,
    channel: 'mac',
    version: '1.0.0',
    publicKey: keyText,
    // Comparing as text is enough for the versions used here, 0.9.0 to 3.0.0. It would put 10.0.0
    // before 9.0.0.
    isNewer: (one: string, other: string) => one > other,
    checkVersion: async (folder: string) => start(folder),
  }
  const own = join(home, 'own')
  const administrator = {
    isNeeded: async () => !writable,
    folder: own,
    // Installs with the plain options, which hold no administrator, in this same process and
    // without asking for rights.
    install: (from: string) => installRelease(options, from),
  }
  const client = createUpdateClient({ ...options, administrator })
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const ended = () =>
    new Promise<UpdateEvent>((resolve) => {
      // Listens before the check begins, so no event is missed. The first outcome settles the
      // promise, and a rejected check counts as an error event. Each call starts a new check.
      client.on((event) => ['downloaded', 'none', 'error'].includes(event.kind) && resolve(event))
      client.check(address).catch((error: unknown) => resolve({ kind: 'error', error }))
    })
  return { installation, feed, archive, client, ended, built, own }
}

test('a release installs by replacing one file, and removes the old version, and only that, once nobody runs it', async () => {
  const { installation, client, ended } = await setUp()
  expect(await ended()).toMatchObject({ kind: 'downloaded', version: '2.0.0' })
  expect(start(installation)).toBe('1.0.0')
  await client.install()
  expect(start(installation)).toBe('2.0.0')

  const resources = join(installation, 'versions/2.0.0')
  expect(installationOf(resources)).toBe(installation)
  const before = readdirSync(installation)
  // With the present time nothing may go yet. Then the clock argument is moved 15 days ahead, and
  // the files of version 1 disappear while invoice.pdf stays.
  await removeOldVersions(installation, resources, Date.now())
  expect(readdirSync(installation)).toEqual(before)
  await removeOldVersions(installation, resources, Date.now() + 15 * 24 * 3_600_000)
  expect(readdirSync(installation).toSorted()).toEqual(['invoice.pdf', 'package.json', 'versions'])
  expect(start(installation)).toBe('2.0.0')
})

test('a release that lost a file while it waited is not installed, and fetched again', async () => {
  const { installation, client, ended } = await setUp()
  await ended()
  rmSync(join(installation, 'versions/2.0.0/renderer/index.html'))
  await expect(client.install()).rejects.toThrow('lost a file')
  expect(start(installation)).toBe('1.0.0')
  // The damaged download must not be taken for a finished one, so a second check has to end in a
  // download again.
  expect((await ended()).kind).toBe('downloaded')
  await client.install()
  expect(start(installation)).toBe('2.0.0')
})

test('where the folder can’t be written, a release waits elsewhere, and an administrator installs only what is signed', async () => {
  const { installation, client, ended, own } = await setUp({ writable: false })
  const before = readdirSync(installation, { recursive: true })
  expect((await ended()).kind).toBe('downloaded')
  expect(readdirSync(installation, { recursive: true })).toEqual(before)

  const archive = join(own, '2.0.0/kivo-2.0.0-mac.zip')
  const sound = readFileSync(archive)
  // The end of fill is exclusive, so only the byte at offset 40 becomes 7. Buffer.from copies,
  // which keeps the sound bytes for writing back below.
  writeFileSync(archive, Buffer.from(sound).fill(7, 40, 41))
  // A refusal by the administrator's side resolves to false instead of rejecting, and the same
  // client can install once the archive is whole again.
  expect(await client.install()).toBe(false)
  expect(start(installation)).toBe('1.0.0')
  writeFileSync(archive, sound)
  expect(await client.install()).toBe(true)
  expect(start(installation)).toBe('2.0.0')
})

// Each row changes one field of a manifest that fits the release. The last row changes nothing and
// has no reason, so it must yield no fault.
test.each([
  { why: 'a build of another version', built: { version: '1.9.0' } },
  { why: 'another platform', built: { platform: 'win32' } },
  { why: 'the line-only build among the practices’ releases', built: { appId: 'kivo_line' } },
  { why: 'copies that no later release could reach', built: { updateKey: '' } },
  { why: undefined, built: {} },
])('a release is not signed for $why', async ({ why, built }) => {
  const sound = { version: '2.0.0', platform: 'darwin', arch: 'arm64', appId: 'kivo', updateKey: keyText }
  const fault = await releaseFault({ ...sound, ...built }, { version: '2.0.0', channel: 'mac', privateKey })
  expect(fault === null).toBe(why === undefined)
})

test('a release needs the settings that its copies can’t do without, and knows no others', async () => {
  const names = ['DOMAIN', 'FIREBASE_API_KEY', 'RTC_SOCKET_URL', 'UPDATE_KEY']
  const settings = Object.fromEntries(names.map((name) => [`BUILD_KIVO_${name}`, 'x']))
  expect(await settingsFault(settings)).toBeNull()
  // A value of blanks counts as missing, because it is trimmed first.
  expect(await settingsFault({ ...settings, BUILD_KIVO_DOMAIN: ' ' })).toContain('BUILD_KIVO_DOMAIN')
  expect(await settingsFault({ ...settings, BUILD_KIVO_API_ULR: 'x' })).toContain('BUILD_KIVO_API_ULR')
})

const change = (file: string, edit: (bytes: Buffer) => Buffer) => writeFileSync(file, edit(readFileSync(file)))

/**
 * Builds an archive whose entry has exactly the given path. writeRelease can't make one that
 * leaves its folder, as it takes its names from files inside it.
 */
async function archiveWith(path: string): Promise<Buffer> {
  const zip = new ZipWriter(new BlobWriter())
  await zip.add(path, new TextReader('1'))
  return Buffer.from(await (await zip.close()).arrayBuffer())
}

/**
 * What setUp gets goes in before signing, and spoil acts on the finished feed. Without ends, the
 * check must end in an error.
 */
interface Refusal {
  why: string
  release?: { version?: string; channel?: string; starts?: boolean }
  spoil?: (made: Awaited<ReturnType<typeof setUp>>) => unknown
  ends?: UpdateEvent['kind']
}

test.each<Refusal>([
  {
    why: 'a byte of the archive changed',
    spoil: ({ archive }) => change(archive, (bytes) => Buffer.from(bytes).fill(7, 40, 41)),
  },
  { why: 'the download was cut off', spoil: ({ archive }) => change(archive, (bytes) => bytes.subarray(0, -9)) },
  {
    why: 'the record was changed after signing',
    // Only the quoted version matches, not the file name kivo-2.0.0-mac.zip. The old signature
    // stays, so it no longer fits the record.
    spoil: ({ feed }) =>
      change(join(feed, 'latest.json'), (bytes) => Buffer.from(bytes.toString().replace('"2.0.0"', '"3.0.0"'))),
  },
  {
    why: 'a path leaves its folder',
    // Replaces both the archive and the record with validly signed ones, so hash and signature fit
    // and only the entry's path is left to object to.
    spoil: async ({ feed: out }) =>
      writeArchive(await archiveWith('../../escaped.js'), {
        out,
        channel: 'mac',
        version: '2.0.0',
        notes: '',
        privateKey,
      }),
  },
  { why: 'it doesn’t start on this computer', release: { starts: false } },
  { why: 'it is for another platform', release: { channel: 'win-x64' } },
  { why: 'it is older', release: { version: '0.9.0' }, ends: 'none' },
])('a release is refused when $why, and the old version runs on', async ({ spoil, release, ends = 'error' }) => {
  const made = await setUp(release)
  await spoil?.(made)
  expect((await made.ended()).kind).toBe(ends)
  // After a refused or skipped release nothing may be waiting to be installed.
  await expect(made.client.install()).rejects.toThrow('No release')
  expect(start(made.installation)).toBe('1.0.0')
  // Two levels above versions/2.0.0 is the installation itself, so a file that escaped from there
  // would show up in this listing, as would leftovers of the download.
  expect(
    readdirSync(made.installation, { recursive: true }).filter((name) => /2\.0\.0|escaped/.test(String(name))),
  ).toEqual([])
})
