import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'

import type { DeskOperations } from '#e2e/support/desk.ts'
import { remoteOf } from '#e2e/support/remote.ts'
import { launchBrowser, type RunningBrowser } from '#shell/browser/launchBrowser.ts'

import { ORDINARY_BROWSER } from './browserPage.ts'
import { type Ratio, sideBySide } from './measure.ts'
import { withSignedIn } from './startedKivo.ts'

/** Lets a closed window's process go, so that no round pays for the one before. */
const REST_MS = 500
/** Once nobody has typed for a moment, a window opens for the next call, and waits. */
const CALM_MS = 6000
const FIRST_FRAME = 'new Promise((done) => requestAnimationFrame(() => setTimeout(done)))'

/** Returns the job of opening an empty popup from the browser's first window, until its first frame is drawn. */
async function emptyPopups({ connection }: RunningBrowser) {
  const { targetInfos } = await connection.send('Target.getTargets')
  const opener = await connection.attach(targetInfos.find(({ type }) => type === 'page')?.targetId ?? '')
  await connection.send('Target.setDiscoverTargets', { discover: true })
  let opened = (_targetId: string) => {}
  connection.on('Target.targetCreated', ({ targetInfo }) => targetInfo.type === 'page' && opened(targetInfo.targetId))

  return async () => {
    const popup = new Promise<string>((resolve) => (opened = resolve))
    const expression = `void open('about:blank', '', 'popup,noopener,width=380,height=104')`
    await opener.send('Runtime.evaluate', { expression, userGesture: true })
    const targetId = await popup
    await (await connection.attach(targetId)).send('Runtime.evaluate', { expression: FIRST_FRAME, awaitPromise: true })
    return async () => {
      await connection.send('Target.closeTarget', { targetId })
      await wait(REST_MS)
    }
  }
}

const ringToCard = () =>
  withSignedIn(async (start, folder, service) => {
    // With an identity the line would ring by the provider's invite instead of the signal.
    service.router.fail('POST /lines/:id/call-identity', { kind: 'answer', answer: { status: 404 } }, Infinity)
    const application = start()
    const desk = remoteOf<DeskOperations>(application.process)
    while (service.signal.listening() === 0) await wait(50)
    await desk.beIdle(60)
    await wait(CALM_MS)
    const browser = await launchBrowser({ ...ORDINARY_BROWSER, profile: join(folder, 'empty') }, 'data:text/html,')
    const frame = {
      type: 'envelope:new',
      content_type: 'call_event',
      line_id: 'willow-front',
      from_number: '+15035550142',
    }

    const [card, popup] = await sideBySide(
      9,
      async () => {
        service.world.signal({ ...frame, call_action: 'ring' }, {})
        while (!(await desk.isVisible('card'))) await wait(5)
        return async () => {
          service.world.signal({ ...frame, call_action: 'missed' }, {})
          await wait(CALM_MS)
        }
      },
      await emptyPopups(browser),
    )
    await Promise.all([application.end(), browser.end()])
    return card / popup
  })

export const ratios: Ratio[] = [
  { what: 'from the ring to a visible card, against an empty popup', atMost: 2, measure: ringToCard },
]
