/*
 * Picks the icon for a to-do from its kind. Requests about a device are settled first, by the sort
 * of device; the other kinds go through a table of patterns, and a kind that matches none gets the
 * alert icon.
 */
import type { PracticeTodo } from '#shared/practice/practiceTodos.ts'
import {
  AlertCircleIcon,
  BadgeCheckIcon,
  CreditCardIcon,
  DoorClosedIcon,
  FileSignatureIcon,
  HashArrowIcon,
  KeyRecoveryIcon,
  LaptopIcon,
  MailIcon,
  MapPinIcon,
  MessageCheckIcon,
  PhoneForwardedIcon,
  ShieldCheckIcon,
  SmartphoneIcon,
} from '#ui/icons/icons.ts'

import { deviceWordOf } from './todoRules.ts'

/**
 * The first match wins. The patterns are anchored at both ends, so a new kind needs its own entry
 * even if it resembles an old one: port_out_review matches, port_out_done would not.
 */
const BY_KIND = [
  [/^e911_(missing|not_active)$/, MapPinIcon],
  [/^legal_due$/, FileSignatureIcon],
  [/^texting_(registration_fix|campaign_rejected|paused)$/, MessageCheckIcon],
  [/^two_step_off$/, ShieldCheckIcon],
  [/^invite_(pending|expired)$/, MailIcon],
  [/^line_closed$/, DoorClosedIcon],
  [/^(recovery_code_missing|key_backup_(off|changed))$/, KeyRecoveryIcon],
  [/^forwarding_check_failing$/, PhoneForwardedIcon],
  [/^port_(needs_corrections|out_(request|review|last_line))$/, HashArrowIcon],
  [/^identity_(pending|failed)$/, BadgeCheckIcon],
  [/^(payments?_.+|payout_failed|missed_visit_fee_offer|stripe_billing_seen)$/, CreditCardIcon],
] as const

export function todoIcon(todo: PracticeTodo) {
  if (todo.kind === 'link_request' || todo.kind === 'device_waiting')
    return deviceWordOf(todo) === 'phone' ? SmartphoneIcon : LaptopIcon
  return BY_KIND.find(([kinds]) => kinds.test(todo.kind))?.[1] ?? AlertCircleIcon
}
