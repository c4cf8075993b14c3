// Runs every check, every unit test and every end-to-end test. The last line says how many passed and failed.
import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync, rmSync } from 'node:fs'
import { networkInterfaces } from 'node:os'
import { relative } from 'node:path'

import { runChecks } from './check.js'
import { getPrograms, setUp } from './setUp.js'

setUp([])
const missing = getPrograms([
  'chromium',
  'dbus',
  'gnome-keyring',
  'xdg-utils',
  'xvfb',
  'openbox',
  'iproute2',
  '7zip',
  'poppler-utils',
  'zbar-tools',
])
if (missing.length > 0) console.error(`Please install ${missing.join(', ')}: some tests fail without.`)
const leaveNetwork = joinNetwork()

// With CI, the tests of screens and the end-to-end tests get a second try.
const environment = { ...process.env, CI: 'true' }
const run = (...command) =>
  spawnSync('npx', command, { stdio: ['ignore', 'inherit', 'inherit'], env: environment }).status === 0
const outcomes = await runChecks({ but: ['check:tests'] })
// Everything else is built before the end-to-end tests.
outcomes.push({ name: 'The build', passed: run('node', 'tools/build.js', 'main') })
outcomes.push(...runTests('node', 'system', 'screens'))
outcomes.push(...runTests('e2e'))
leaveNetwork()

const failed = outcomes.filter(({ passed }) => !passed)
process.exitCode = failed.length === 0 ? 0 : 1
for (const { name, error = '' } of failed) console.log(`\n✗ ${name}\n${error}`)
console.log(`\n${outcomes.length - failed.length} passed, ${failed.length} failed`)

/** Returns the outcome of each test. A run that fails without a failing test counts as one failure. */
function runTests(...projects) {
  const report = 'dist/tests.json'
  rmSync(report, { force: true })
  const reports = ['default', 'json', './tools/retriedTests.js'].map((reporter) => `--reporter=${reporter}`)
  reports.push(`--outputFile.json=${report}`)
  const passed = run('vitest', 'run', ...reports, ...projects.map((project) => `--project=${project}`))
  const files = existsSync(report) ? JSON.parse(readFileSync(report, 'utf8')).testResults : []
  const tests = files.flatMap(({ name, message, assertionResults }) => {
    const file = relative('.', name)
    const results = assertionResults
      .filter(({ status }) => status === 'passed' || status === 'failed')
      .map(({ status, fullName, failureMessages: [error] }) => ({
        name: `${file} > ${fullName}`,
        passed: status === 'passed',
        error,
      }))
    // Of a file that couldn't be loaded.
    return message ? [...results, { name: file, passed: false, error: message }] : results
  })
  if (passed || tests.some((test) => !test.passed)) return tests
  return [...tests, { name: `An error outside the ${projects.join(', ')} tests, told above`, passed: false }]
}

/** A browser that finds only the loopback interface reports that it is offline, so add a virtual network interface. */
function joinNetwork() {
  const outside = Object.values(networkInterfaces()).some((addresses) => addresses.some(({ internal }) => !internal))
  const ip = (...args) => spawnSync('ip', args, { stdio: 'ignore' }).status === 0
  if (outside || !ip('link', 'add', 'kivo0', 'type', 'veth', 'peer', 'name', 'kivo1')) return () => {}
  ip('address', 'add', '192.0.2.1/24', 'dev', 'kivo0')
  for (const end of ['kivo0', 'kivo1']) ip('link', 'set', end, 'up')
  return () => ip('link', 'delete', 'kivo0')
}
