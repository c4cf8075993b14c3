import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import { march, testAppointment } from '#renderer/schedule/testSchedule.ts'

import { bookingAttempt } from './bookingAttempt.ts'

afterEach(() => void vi.unstubAllGlobals())

test.each([{ arrives: true }, { arrives: false }])(
  'after a lost answer, a sister’s visit at that time isn’t taken for the booking (arrived: $arrives)',
  async ({ arrives }) => {
    const visit = (id: string) => testAppointment(id, march(9, 9), march(9, 10))
    const visits = [visit('Anna')]
    playKivo({
      lines: { getSchedulingAppointments: async () => [...visits] },
      schedule: {
        async book() {
          if (arrives) visits.push(visit('Lena'))
          throw new Error('The answer is lost')
        },
      },
    })
    const client = { id: 'lena', name: 'Lena', fullName: 'Lena', phone: '+15035550142', status: '', email: null }
    const slot_start = new Date(march(9, 9)).toISOString()
    const body = { slot_start, client_number: client.phone, text_confirmation: false }
    const { send, lookUp } = bookingAttempt('front', client, body)
    await expect(send()).rejects.toThrow('lost')
    expect((await lookUp()) !== undefined).toBe(arrives)
  },
)
