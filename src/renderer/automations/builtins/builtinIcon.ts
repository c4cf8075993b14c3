/*
 * Gives each built-in automation its icon; the Record type makes a key without one a type error.
 */
import type { BuiltinKey } from '#shared/email/emailAutomations.ts'
import { CalendarCheckIcon, FormIcon, PacketIcon, PersonPlusIcon, type KivoIcon } from '#ui/icons/icons.ts'

export const builtinIcon: Readonly<Record<BuiltinKey, KivoIcon>> = {
  client_journey: PersonPlusIcon,
  welcome_packet: PacketIcon,
  appointment_emails: CalendarCheckIcon,
  forms_reminder: FormIcon,
}
