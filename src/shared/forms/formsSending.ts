import { readDialled } from '#shared/clients/phone.ts'
// The checks that both the screens and the main process run before forms are sent.
import { addDay, dayOf, HOUR_MS, isDay } from '#shared/time/day.ts'
import { instantOf } from '#shared/time/wallClock.ts'

import type { ClientDetails, SendField, SendFormsInput, WhatToSend } from './formsSent.ts'

const DUE_TIME = '17:00'

export const MAX_CLIENT_NAME = 200
export const MAX_CLIENT_EMAIL = 254
export const MAX_CLIENT_PHONE = 40

export const SEND_PROBLEMS = {
  badEmail: 'That email doesn’t look right. Check for typos.',
  badPhone: 'Use a 10-digit US number, or leave it empty.',
  dayTooEarly: 'Pick tomorrow or later.',
  timePassed: 'Pick a time in the future.',
}

/** Days and times are the practice's, since its clients are there; `zone` is null until the practice has chosen one. */
export const minDueDate = (now: number, zone: string | null): string => addDay(dayOf(now, zone ?? undefined))

/** 5 pm on that day, whichever UTC offset applies then; NaN for a day that doesn't exist. */
const fivePm = (day: string, zone: string | null) => instantOf({ date: day, time: DUE_TIME }, zone)

/** Late enough to sign a missing form in the waiting room: 5 pm on that day, or an hour after the visit starts. */
export const dueForVisit = (visitAt: number, zone: string | null): number =>
  Math.max(fivePm(dayOf(visitAt, zone ?? undefined), zone), visitAt + HOUR_MS)

/** When forms are due on that day. */
export function dueAt(day: string, zone: string | null, visitAt?: number): number {
  const forVisit = visitAt === undefined ? NaN : dueForVisit(visitAt, zone)
  return dayOf(forVisit, zone ?? undefined) === day ? forVisit : fivePm(day, zone)
}

export const normalEmail = (email: string): string => email.trim().toLowerCase()

const validEmail = (text: string): boolean =>
  text.trim().length <= MAX_CLIENT_EMAIL && /^[^\s@]+@[^\s@.]+(\.[^\s@.]+)+$/.test(text.trim())

/** A number abroad can have ten digits too, and would be stored as a stranger's US number. */
const validPhone = (text: string): boolean =>
  /^1?\d{10}$/.test(text.replace(/\D/g, '')) && readDialled(text).kind !== 'abroad'

export type SendErrors = { [Field in SendField]?: string }

export function validateClient({ name, email, phone }: ClientDetails): SendErrors {
  const errors: SendErrors = {}
  if (!name.trim()) errors.name = 'Add the client’s name.'
  else if (name.trim().length > MAX_CLIENT_NAME) errors.name = 'That name is too long.'
  if (!email.trim()) errors.email = 'Add the client’s email. The forms are sent there.'
  else if (!validEmail(email)) errors.email = SEND_PROBLEMS.badEmail
  if (phone.trim() && !validPhone(phone)) errors.phone = SEND_PROBLEMS.badPhone
  return errors
}

export function validateSend(
  input: Omit<SendFormsInput, 'what'> & { what: WhatToSend | null },
  now: number,
  zone: string | null,
): SendErrors {
  const errors = validateClient(input)
  if (!input.what) errors.what = 'Pick a packet or a form to send.'
  if (!isDay(input.dueDate)) errors.dueDate = 'Pick a due date.'
  else if (input.dueDate < minDueDate(now, zone)) errors.dueDate = SEND_PROBLEMS.dayTooEarly
  return errors
}

const FIELD_ORDER: SendField[] = ['what', 'name', 'email', 'phone', 'dueDate']

export function firstError(errors: SendErrors): { field: SendField; error: string } | null {
  for (const field of FIELD_ORDER) if (errors[field]) return { field, error: errors[field] }
  return null
}
