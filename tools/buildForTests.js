// End-to-end tests start the built application, so it is built anew before they run.
import { execFileSync } from 'node:child_process'

export function setup() {
  execFileSync(process.execPath, ['tools/build.js', 'bridge', 'screens', 'e2e'], { stdio: 'inherit' })
}
