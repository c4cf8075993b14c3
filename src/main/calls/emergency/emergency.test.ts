/*
 * Tests the emergency reporter, the policy for demo lines and the network fingerprint without a
 * real service, disk or clock. The reporter tests go through setUp, whose array stands for the
 * disk and whose request function records when each report was sent and how much was stored by
 * then. Fake timers let a day of retries pass at once.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import { createEmergencyPolicy } from './emergencyPolicyCore.ts'
import {
  createEmergencyReporter,
  type EmergencyReportEntry,
  type EmergencyReporterDeps,
} from './emergencyReporterCore.ts'
import { fingerprintOf } from './networkWatch.ts'

const DIAL = { code: '911', lineId: 'front' }

// With the clock starting at 0, the recorded times are simply seconds since the test began.
beforeEach(() => void vi.useFakeTimers({ now: 0 }))
afterEach(() => void vi.useRealTimers())

/** The service answers with each status in turn, and then repeats the last. */
function setUp(statuses: number[], overrides: Partial<EmergencyReporterDeps> = {}) {
  const disk = { entries: [] as EmergencyReportEntry[] }
  const sent: { at: number; body: object; onDisk: number }[] = []
  const reporter = createEmergencyReporter({
    request: async (_path, { body }) => {
      sent.push({ at: Date.now() / 1000, body, onDisk: disk.entries.length })
      return { status: statuses[sent.length - 1] ?? statuses.at(-1) ?? 0, data: null }
    },
    deviceId: async () => 'device',
    load: () => disk.entries,
    save: async (entries) => void (disk.entries = structuredClone(entries)),
    now: () => Date.now(),
    log: () => {},
    ...overrides,
  })
  return { reporter, disk, sent }
}

// A 404 leads to a second request on another path, whose answer then decides: 200 delivers, 404
// drops, and 0, for no answer at all, keeps the report. A 422 is dropped at once, while a 401 may
// pass and keeps it waiting.
test.each([
  { statuses: [200], requests: 1, waiting: 0 },
  { statuses: [404, 200], requests: 2, waiting: 0 },
  { statuses: [404, 404], requests: 2, waiting: 0 },
  { statuses: [422], requests: 1, waiting: 0 },
  { statuses: [401], requests: 1, waiting: 1 },
  { statuses: [404, 0], requests: 2, waiting: 1 },
])('a report answered $statuses leaves $waiting waiting', async ({ statuses, requests, waiting }) => {
  const { reporter, disk, sent } = setUp(statuses)
  await reporter.dialled(DIAL)
  // The middle value shows that the report was already on disk when the first request went out.
  expect([sent.length, sent[0]?.onDisk, disk.entries.length]).toEqual([requests, 1, waiting])
})

test('a report is retried ever more slowly for a day, and keeps its id across a restart', async () => {
  const { reporter, disk, sent } = setUp([500])
  const event_id = await reporter.dialled(DIAL)
  await vi.advanceTimersByTimeAsync(2200_000)
  // The gaps are 15, 60, 300, 900 and again 900 seconds, as the last delay repeats.
  expect(sent.map(({ at }) => at)).toEqual([0, 15, 75, 375, 1275, 2175])

  const stored = structuredClone(disk.entries)
  // The two damaged rows must be skipped without costing the good one after them.
  const restarted = setUp([200], { load: () => [null, { event_id: 'damaged' }, ...stored] })
  await restarted.reporter.flush()
  expect(restarted.sent).toMatchObject([{ body: { event_id, number: '911', line_id: 'front', device_id: 'device' } }])

  // The first reporter still gets only 500s. Once the report is a day old, the next pass clears it
  // from disk and plans no further timer.
  await vi.advanceTimersByTimeAsync(86_400_000)
  expect([disk.entries, vi.getTimerCount()]).toEqual([[], 0])
})

test('a report goes out although neither the disk nor the device id can be had', async () => {
  const fails = () => Promise.reject(new Error('broken'))
  const { reporter, sent } = setUp([200], { save: fails, deviceId: fails })
  await reporter.dialled(DIAL)
  expect(sent).toHaveLength(1)
})

test('a dial during a pass is kept, and a purge during a pass leaves nothing', async () => {
  const slow = vi.fn<EmergencyReporterDeps['request']>(
    () => new Promise((done) => setTimeout(done, 1000, { status: 500, data: null })),
  )
  const { reporter, disk } = setUp([], { request: slow })
  void reporter.dialled(DIAL)
  // Halfway through the first request, so that the second dial arrives while the pass is waiting.
  await vi.advanceTimersByTimeAsync(500)
  void reporter.dialled({ ...DIAL, code: '988' })
  await vi.advanceTimersByTimeAsync(1000)
  expect(disk.entries.map(({ number }) => number)).toEqual(['911', '988'])

  disk.entries = []
  // A request under way may still end after this, but its pass must neither write the queue back
  // nor plan a retry.
  reporter.forget()
  slow.mockClear()
  await vi.advanceTimersByTimeAsync(60_000)
  expect([disk.entries, slow.mock.calls]).toEqual([[], []])
})

test('only the service’s "allowed" lifts a demo block', () => {
  const write = vi.fn<() => Promise<void>>(async () => {})
  const policy = createEmergencyPolicy({ read: () => ({ blocked_demo_lines: ['a', 'b'] }), write }, () => {})
  // Line a comes without a status and b is blocked already, so nothing changes and nothing is
  // written.
  policy.noteLines([{ id: 'a' }, { id: 'b', emergency_calls: 'blocked_demo' }])
  expect(write).not.toHaveBeenCalled()
  policy.noteLines([
    { id: 'b', emergency_calls: 'allowed' },
    { id: 'c', emergency_calls: 'blocked_demo' },
  ])
  expect(['a', 'b', 'c'].map(policy.forLine)).toEqual(['blocked_demo', 'allowed', 'blocked_demo'])
  expect(write).toHaveBeenCalledExactlyOnceWith({ blocked_demo_lines: ['a', 'c'] })
})

test('the network fingerprint changes with the network, not with the address or the order', () => {
  const at = (address: string, internal = false) => [
    { family: 'IPv4' as const, address, netmask: '255.255.255.0', internal },
  ]
  const office = fingerprintOf({ eth: at('10.0.1.5'), wifi: at('192.168.1.9') })
  expect(fingerprintOf({ wifi: at('192.168.1.77'), eth: at('10.0.1.6') })).toBe(office)
  expect(fingerprintOf({ eth: at('10.0.2.5'), wifi: at('192.168.1.9') })).not.toBe(office)
  // Loopback and self-assigned 169.254 addresses don't count as a network.
  expect(fingerprintOf({ lo: at('127.0.0.1', true), eth: at('169.254.3.3') })).toBeNull()
})
