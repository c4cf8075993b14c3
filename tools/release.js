// Makes a release that running copies of Kivo install by themselves: the built folder as an archive, and the signed
// record that leads to it. Upload both to the folder of the feed.
//   npm run release -- --version 1.2.0 --channel win-x64 --key private.pem [--notes text] [--line-only] [--out folder] [--built folder]
// A key pair: openssl genpkey -algorithm ed25519 -out private.pem; BUILD_KIVO_UPDATE_KEY is the public half:
//   openssl pkey -in private.pem -pubout -outform DER | base64 -w0
import { execFileSync } from 'node:child_process'
import { createHash, createPublicKey, sign } from 'node:crypto'
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join, relative } from 'node:path'
import { parseArgs } from 'node:util'

import { BlobWriter, Uint8ArrayReader, ZipWriter } from '@zip.js/zip.js'

import { load } from './loadTypeScript.js'

/** Without these, installed copies reach no service, make no calls or never update again. */
const NEEDED = ['DOMAIN', 'FIREBASE_API_KEY', 'RTC_SOCKET_URL', 'UPDATE_KEY'].map((name) => `BUILD_KIVO_${name}`)

/** What is wrong with the settings that a release is to be built with, or null. */
export async function settingsFault(environment) {
  const { buildSettingsIn, resolveKivoConfig } = await load('./src/shared/account/kivoConfig.ts')
  const settings = buildSettingsIn(environment)
  const known = new Set(['BUILD_KIVO_VERSION'])
  resolveKivoConfig(new Proxy({}, { get: (_settings, name) => void known.add(name) }))
  const missing = NEEDED.filter((name) => !settings[name]?.trim())
  if (missing.length > 0) return `Set ${missing.join(', ')}.`
  const unknown = Object.keys(settings).filter((name) => !known.has(name))
  return unknown.length > 0 ? `Kivo has no setting ${unknown.join(', ')}.` : null
}

/** Why a built folder must not become that release, or null. Its `package.json` says what it was built as. */
export async function releaseFault({ version, platform, arch, appId, updateKey }, release) {
  const { releaseChannel } = await load('./src/shell/os/installation.ts')
  const channel = releaseChannel(platform, arch, appId)
  const publicKey = createPublicKey(release.privateKey).export({ type: 'spki', format: 'der' }).toString('base64')
  if (version !== release.version) return `The folder was built as version ${version}, not ${release.version}.`
  if (!channel) return `Kivo installs no updates on ${platform}.`
  if (channel !== release.channel) return `The folder was built for ${channel}, not for ${release.channel}.`
  return updateKey === publicKey ? null : 'BUILD_KIVO_UPDATE_KEY wasn’t the public half of --key when it was built.'
}

/** Writes an archive with the signed record that leads to it. */
export async function writeArchive(archive, { out, channel, version, notes, privateKey }) {
  const { signedText } = await load('./src/shell/os/updateClient.ts')
  const file = `kivo-${version}-${channel}.zip`
  const sha256 = createHash('sha256').update(archive).digest('hex')
  const record = { channel, version, notes, file, size: archive.length, sha256 }
  const signature = sign(null, Buffer.from(signedText(record)), privateKey).toString('base64')
  mkdirSync(out, { recursive: true })
  writeFileSync(join(out, file), archive)
  writeFileSync(join(out, 'latest.json'), JSON.stringify({ ...record, signature }, null, 2))
  return join(out, file)
}

/** Makes the release of a built folder. */
export async function writeRelease({ folder, ...release }) {
  const zip = new ZipWriter(new BlobWriter('application/zip'), { useWebWorkers: false })
  for (const entry of readdirSync(folder, { recursive: true, withFileTypes: true })) {
    if (!entry.isFile()) continue
    const path = join(entry.parentPath, entry.name)
    await zip.add(relative(folder, path).replaceAll('\\', '/'), new Uint8ArrayReader(readFileSync(path)))
  }
  return writeArchive(Buffer.from(await (await zip.close()).arrayBuffer()), release)
}

if (import.meta.filename === process.argv[1]) {
  const { values } = parseArgs({
    options: {
      version: { type: 'string' },
      channel: { type: 'string' },
      key: { type: 'string' },
      notes: { type: 'string', default: '' },
      'line-only': { type: 'boolean' },
      out: { type: 'string', default: 'dist/release' },
      // Takes a folder that is built already.
      built: { type: 'string' },
    },
  })
  const { version, channel, key, notes, out } = values
  const stopAt = (fault) => {
    if (!fault) return
    console.error(fault)
    process.exit(1)
  }
  if (!version || !channel || !key) stopAt('Give --version, --channel and --key.')
  const privateKey = readFileSync(key, 'utf8')
  if (!values.built) {
    stopAt(await settingsFault(process.env))
    const build = ['tools/package.js', '--out', out, ...(values['line-only'] ? ['--line-only'] : [])]
    const env = { ...process.env, BUILD_KIVO_VERSION: version }
    execFileSync(process.execPath, build, { stdio: 'inherit', env })
  }
  const folder = values.built ?? join(out, values['line-only'] ? 'kivo-line' : 'kivo')
  const builtAs = JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8'))
  stopAt(await releaseFault(builtAs, { version, channel, privateKey }))
  const archive = await writeRelease({
    folder,
    out: join(out, channel),
    channel,
    version,
    notes,
    privateKey,
  })
  console.log(`Made ${archive}`)
  process.exit()
}
