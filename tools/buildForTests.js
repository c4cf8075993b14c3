// End-to-end tests start the built application, so it is built anew before they run.
import { execFileSync } from 'node:child_process'

export function setup() {
  // The test runner's own NODE_ENV would build the screens as for development.
  const env = { ...process.env, NODE_ENV: 'production' }
  execFileSync(process.execPath, ['tools/build.js', '-main'], { stdio: 'inherit', env })
}
