/*
 * Builds the icons for the calendar, clocks and waiting, which share their paths and differ in id
 * and label.
 */
import { pathIcon } from './pathIcon.ts'
import { undrawn } from './undrawn.ts'

export const CalendarIcon = pathIcon('calendar', 'Schedule', undrawn)
export const CalendarCheckIcon = pathIcon('calendar-check', 'Booked', undrawn)
export const CalendarClockIcon = pathIcon('calendar-clock', 'A time', undrawn)
export const CalendarOffIcon = pathIcon('calendar-off', 'Days off', undrawn)
export const CalendarPlusIcon = pathIcon('calendar-plus', 'New appointment', undrawn)
/**
 * A single letter after a hyphen counts as a word for the name too, so calendar-x becomes
 * CalendarXIcon.
 */
export const CalendarXIcon = pathIcon('calendar-x', 'Cancelled', undrawn)
export const ClockIcon = pathIcon('clock', 'Time', undrawn)
export const HourglassIcon = pathIcon('hourglass', 'Waitlist', undrawn)
export const TimerIcon = pathIcon('timer', 'Wait step', undrawn)
export const MoonIcon = pathIcon('moon', 'Paused / quiet / dark', undrawn)
