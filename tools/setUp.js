// Gets this computer ready: our packages, and programs of the system. Plain Node, as there may be no package yet.
import { execFileSync, spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, lstatSync, readFileSync, writeFileSync } from 'node:fs'
import { delimiter, dirname, join } from 'node:path'

/** Debian's packages, each with the programs of which one tells that it is there. */
const PROGRAMS = {
  chromium: ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'microsoft-edge'],
  dbus: ['dbus-daemon'],
  'gnome-keyring': ['gnome-keyring-daemon'],
  'xdg-utils': ['xdg-mime'],
  xvfb: ['Xvfb'],
  openbox: ['openbox'],
  iproute2: ['ip'],
  '7zip': ['7z', '7zz'],
  'poppler-utils': ['pdftotext'],
  'zbar-tools': ['zbarimg'],
  python3: ['python3'],
  make: ['make'],
  'g++': ['g++'],
}

const folders = process.env.PATH.split(delimiter)
const isThere = (program) => folders.some((folder) => existsSync(join(folder, program)))
export const findProgram = (name) => PROGRAMS[name].find(isThere)
const missingOf = (packages) => packages.filter((name) => !findProgram(name))

/** Installs what is missing when it can (as root on Debian), and returns what is still missing. */
export function getPrograms(packages) {
  const missing = missingOf(packages)
  if (missing.length === 0 || process.getuid?.() !== 0 || !isThere('apt-get')) return missing
  console.log(`Installing ${missing.join(', ')} …`)
  const environment = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
  const apt = (...args) => spawnSync('apt-get', args, { stdio: ['ignore', 'ignore', 'inherit'], env: environment })
  apt('update', '-q')
  apt('install', '-qy', '--no-install-recommends', ...missing)
  return missingOf(packages)
}

/** Gets our packages and these programs. Where it may not install them, it says what to install, and ends here. */
export function setUp(programs) {
  const arePackagesThere = packagesAreThere()
  const missing = getPrograms([...(arePackagesThere ? [] : ['python3', 'make', 'g++']), ...programs])
  if (missing.length > 0) {
    console.error(`Please install ${missing.join(', ')}, then run this again.`)
    process.exit(1)
  }
  if (!arePackagesThere) installPackages()
}

const DONE = 'node_modules/.set-up'
const wanted = () =>
  createHash('sha256').update(readFileSync('package-lock.json')).update(process.version).digest('hex')

function packagesAreThere() {
  if (!existsSync('node_modules')) return false
  // A worktree that borrows another's packages must not replace them.
  if (lstatSync('node_modules').isSymbolicLink()) return true
  return existsSync(DONE) && readFileSync(DONE, 'utf8') === wanted()
}

function installPackages() {
  console.log('Installing our packages …')
  // Some are compiled, with Node's headers. Where these lie beside it, none are downloaded.
  const prefix = dirname(dirname(process.execPath))
  const headers = existsSync(join(prefix, 'include/node/node.h')) ? { npm_config_nodedir: prefix } : {}
  // Only the pages use a package that asks for a newer Node, so its warning means nothing.
  execFileSync('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error'], {
    stdio: 'inherit',
    env: { ...headers, ...process.env },
  })
  writeFileSync(DONE, wanted())
}
