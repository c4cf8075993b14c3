// The least that a Node program needs to show a line of text in the browser. Kivo's own start is measured against it.
import { launchBrowser } from '#shell/browser/launchBrowser.ts'

import { ORDINARY_BROWSER, PAINTED } from './browserPage.ts'

async function start() {
  const profile = process.argv[2] ?? ''
  const { connection, end } = await launchBrowser({ ...ORDINARY_BROWSER, profile }, 'data:text/html,One line')
  const { targetInfos } = await connection.send('Target.getTargets')
  const page = await connection.attach(targetInfos.find(({ type }) => type === 'page')?.targetId ?? '')
  const whenPainted = () => page.send('Runtime.evaluate', { expression: PAINTED, awaitPromise: true })
  const { result } = await whenPainted().catch(whenPainted)
  await end()
  process.send?.(Number(result.value))
  process.disconnect()
}

void start()
