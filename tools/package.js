// Makes the application that ships: one folder that runs by itself with Node and a Chromium.
//   npm run build [-- --line-only] [-- --out folder]
// The BUILD_KIVO_* variables of this run are fixed into it.
import { execFileSync } from 'node:child_process'
import { mkdirSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { join, relative } from 'node:path'
import { parseArgs } from 'node:util'

import { copyNativePackages } from './nativePackages.js'
import { setUp } from './setUp.js'

const { values } = parseArgs({
  options: { 'line-only': { type: 'boolean' }, out: { type: 'string', default: 'dist' } },
})
const folder = join(values.out, values['line-only'] ? 'kivo-line' : 'kivo')

setUp([])
rmSync(folder, { recursive: true, force: true })
mkdirSync(folder, { recursive: true })
const settings = {
  ...process.env,
  ...(values['line-only'] ? { BUILD_KIVO_APP_ID: 'kivo_line' } : {}),
  BUILD_KIVO_PACKAGED: '1',
  BUILD_KIVO_NODE: process.versions.node,
}
execFileSync(process.execPath, ['tools/build.js', '-e2e', '-clientPage'], {
  stdio: 'inherit',
  env: { ...settings, NODE_ENV: 'production', KIVO_OUT: folder },
})
copyNativePackages(folder)
// A release is checked against what the folder was built as.
const builtAs = {
  version: settings.BUILD_KIVO_VERSION ?? '0.0.0',
  platform: process.platform,
  arch: process.arch,
  appId: settings.BUILD_KIVO_APP_ID || 'kivo',
  updateKey: settings.BUILD_KIVO_UPDATE_KEY ?? '',
}
const manifest = { name: 'kivo', type: 'module', main: 'main/start.cjs', ...builtAs }
writeFileSync(join(folder, 'package.json'), JSON.stringify(manifest))
// An update removes these files and no others.
const files = readdirSync(folder, { recursive: true, withFileTypes: true })
  .filter((entry) => entry.isFile())
  .map((entry) => join(entry.parentPath, entry.name))
  .map((path) => [relative(folder, path).replaceAll('\\', '/'), statSync(path).size])
writeFileSync(join(folder, 'files.json'), JSON.stringify(files))
console.log(`Built ${folder}. Start it with: node ${folder}`)
