/*
 * Plays the desktop's notification service at one end of a bus while the code under test uses the
 * other. The notices are created before the service exists, so that its arrival is seen to switch
 * support on. One notice then goes through being shown, acted on and taken away.
 */
import { expect, test, vi } from 'vitest'

import type { NoticeEvent } from '#shell/api.ts'

import { createNotices } from './notices.ts'
import { testBuses } from './testBuses.ts'

const NAME = 'org.freedesktop.Notifications'
const PATH = '/org/freedesktop/Notifications'

test('shows notices, reports their events and closes them', async () => {
  const { application, desktop } = await testBuses()
  const deps = { bus: application, appName: 'Kivo', appId: 'kivo', icon: '', log: () => {} }
  const { supported, notify } = await createNotices(deps)
  expect(supported()).toBe(false)

  const shown: unknown[][] = []
  const closed: number[] = []
  // Notify answers with the new length of `shown`, so the first notice gets the id 1 that the
  // signals below carry.
  desktop.serve(PATH, NAME, {
    properties: () => ({}),
    methods: {
      GetCapabilities: { gives: 'as', run: () => [['actions', 'body-markup']] },
      Notify: { gives: 'u', run: (...notice: unknown[]) => [shown.push(notice)] },
      CloseNotification: { run: (id: number) => void closed.push(id) },
    },
  })
  await desktop.claim(NAME)
  await expect.poll(() => supported()).toBe(true)

  const heard = vi.fn<(event: NoticeEvent) => void>()
  const takeAway = notify({ title: 'New text', body: '<a href="x">Ann & Bo</a>', actions: ['Restart'] }, heard)
  await expect.poll(() => heard).toHaveBeenCalledWith({ kind: 'shown' })
  // Arguments 3 to 5 are title, body and actions; before them come the application's name, the id
  // to replace and the icon.
  expect(shown[0]?.slice(3, 6)).toEqual([
    'New text',
    '&lt;a href="x"&gt;Ann &amp; Bo&lt;/a&gt;',
    ['default', '', '0', 'Restart'],
  ])

  desktop.tell(PATH, NAME, 'ActionInvoked', 'us', 1, '0')
  desktop.tell(PATH, NAME, 'ActionInvoked', 'us', 1, 'default')
  // No notice has the id 7, so three events are expected rather than four.
  desktop.tell(PATH, NAME, 'ActionInvoked', 'us', 7, 'default')
  await expect.poll(() => heard).toHaveBeenCalledTimes(3)
  expect(heard.mock.calls.slice(1)).toEqual([[{ kind: 'action', index: 0 }], [{ kind: 'clicked' }]])

  takeAway()
  await expect.poll(() => closed).toEqual([1])
})
