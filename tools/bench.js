// Measures what the product promises about speed. Each figure is a ratio of two things timed in turn in the same run,
// so it says the same on a slow computer as on a fast one. With names, it measures only these files of tools/bench.
import { spawnSync } from 'node:child_process'
import { readdirSync } from 'node:fs'
import { resolve } from 'node:path'

import { build } from 'vite'

import { pageScripts } from './pageScripts.js'

const asked = process.argv.slice(2)
const names = readdirSync('tools/bench')
  .filter((file) => file.endsWith('.bench.ts'))
  .map((file) => file.replace('.bench.ts', ''))
  .filter((name) => asked.length === 0 || asked.includes(name))

async function measureAll(name) {
  const outDir = resolve('dist/bench', name)
  await build({
    configFile: false,
    logLevel: 'warn',
    plugins: [pageScripts()],
    build: { ssr: `tools/bench/${name}.bench.ts`, outDir, target: 'node20' },
  })
  const { ratios } = await import(`${outDir}/${name}.bench.js`)
  for (const { what, atLeast, atMost, measure } of ratios) {
    const ratio = await measure()
    const met = atLeast === undefined ? ratio <= atMost : ratio >= atLeast
    const aim = atLeast === undefined ? `at most ${atMost}` : `at least ${atLeast}`
    console.log(`${met ? '✓' : '✗'} ${name}: ${what}: ${ratio.toFixed(2)} (${aim})`)
    if (!met) process.exitCode = 1
  }
}

const [only, ...more] = names
if (only && more.length === 0) await measureAll(only)
else
  // Each in a process of its own, and with the disk at rest: what one leaves behind would slow down the next.
  for (const name of names) {
    spawnSync('sync')
    if (spawnSync(process.execPath, ['tools/bench.js', name], { stdio: 'inherit' }).status !== 0) process.exitCode = 1
  }
