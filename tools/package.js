// Makes the application that ships: one folder that runs by itself with Node and a Chromium.
//   npm run build [-- --line-only] [-- --out folder]
// The BUILD_KIVO_* variables of this run are fixed into it.
import { execFileSync } from 'node:child_process'
import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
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
execFileSync(process.execPath, ['tools/build.js', '-e2e', '-clientPage'], {
  stdio: 'inherit',
  env: {
    ...process.env,
    ...(values['line-only'] ? { BUILD_KIVO_APP_ID: 'kivo_line' } : {}),
    BUILD_KIVO_PACKAGED: '1',
    NODE_ENV: 'production',
    KIVO_OUT: folder,
  },
})
copyNativePackages(folder)
writeFileSync(join(folder, 'package.json'), JSON.stringify({ name: 'kivo', type: 'module', main: 'main/start.js' }))
console.log(`Built ${folder}. Start it with: node ${folder}`)
