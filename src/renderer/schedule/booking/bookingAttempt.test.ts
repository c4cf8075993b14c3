/*
 * Tests what a booking attempt does after send: how lookUp settles whether a visit exists when the
 * answer was lost, and how the visit is noted on the client's contact. Each case plays its own
 * bridge and makes a fresh attempt, as send and lookUp belong together.
 */
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import { march, testAppointment } from '#renderer/schedule/testSchedule.ts'

import { bookingAttempt } from './bookingAttempt.ts'

afterEach(() => void vi.unstubAllGlobals())

const lena = { id: 'lena', name: 'Lena', fullName: 'Lena', phone: '+15035550142', status: '', email: null }
/**
 * The same instant at which the test visits below start, so time alone can't tell them apart.
 */
const slot_start = new Date(march(9, 9)).toISOString()
const attempt = () => bookingAttempt('front', lena, { slot_start, client_number: lena.phone, text_confirmation: false })

test.each([{ arrives: true }, { arrives: false }])(
  'after a lost answer, a sister’s visit at that time isn’t taken for the booking (arrived: $arrives)',
  async ({ arrives }) => {
    // Both visits have the same start and end; what sets them apart is the name given here.
    const visit = (id: string) => testAppointment(id, march(9, 9), march(9, 10))
    const visits = [visit('Anna')]
    const noteVisit = vi.fn<(...note: string[]) => Promise<void>>(async () => {})
    // The list is copied on each call, so one handed out before the booking doesn't gain Lena's
    // visit afterwards.
    playKivo({
      lines: { getSchedulingAppointments: async () => [...visits] },
      people: { noteVisit },
      schedule: {
        // The visit is added before the throw, which plays a booking that went through while its
        // answer didn't.
        async book() {
          if (arrives) visits.push(visit('Lena'))
          throw new Error('The answer is lost')
        },
      },
    })
    const { send, lookUp } = attempt()
    await expect(send()).rejects.toThrow('lost')
    // Anna's visit is there in both cases, so lookUp must return undefined when hers is the only
    // one.
    expect((await lookUp()) !== undefined).toBe(arrives)
    // A visit that is found is noted once, with the contact's id and the appointment's id. One
    // that isn't found leaves no note.
    expect(noteVisit.mock.calls).toEqual(arrives ? [['lena', 'Lena']] : [])
  },
)

test.each([{ fails: false }, { fails: true }])(
  'a booking ends once the client’s contact has it, or can’t be saved (fails: $fails)',
  async ({ fails }) => {
    // Keeps an error reported for the failed note from reaching the real global.
    vi.stubGlobal('reportError', () => {})
    const saved: string[] = []
    playKivo({
      schedule: { book: async () => ({ appointment_id: 'v1', texted: false }) },
      people: {
        async noteVisit(...note) {
          // Puts the saving off to a later task. If send didn't wait for the note, saved would
          // still be empty when it is checked.
          await new Promise((done) => setTimeout(done))
          if (fails) throw new Error('NOT_SENT')
          saved.push(...note)
        },
      },
    })
    // The booking succeeds even when the note fails, as the visit itself exists by then.
    expect(await attempt().send()).toMatchObject({ client: lena, confirmation: 'none' })
    expect(saved).toEqual(fails ? [] : ['lena', 'v1'])
  },
)
