/*
 * Draws the icon beside a sidebar entry: the id of a page or of a folding group picks the
 * component from one table, which is then shown at a fixed size, filled while the entry is active
 * and outlined otherwise.
 */
import {
  CalendarIcon,
  ContactsIcon,
  CreditCardIcon,
  DocumentIcon,
  FaxIcon,
  FormIcon,
  HelpIcon,
  HomeIcon,
  InboxIcon,
  MailStackIcon,
  MessageGlobeIcon,
  MessageIcon,
  MessagesIcon,
  MoreHorizontalIcon,
  PacketIcon,
  PhoneIcon,
  PhoneLineIcon,
  SendIcon,
  SettingsIcon,
  ShieldCheckIcon,
  TemplateIcon,
  WorkflowIcon,
  type KivoIcon,
} from '#ui/icons/icons.ts'

import type { RouteId } from './navRoutes.ts'
import type { NavGroupId } from './navSections.ts'

/**
 * Keyed by both id unions, so a page or group added without a row here fails the type check
 * instead of drawing nothing. Phone and calls share one icon.
 */
const ICONS: Record<RouteId | NavGroupId, KivoIcon> = {
  dashboard: HomeIcon,
  schedule: CalendarIcon,
  payments: CreditCardIcon,
  phone: PhoneIcon,
  calls: PhoneIcon,
  messages: MessageIcon,
  lines: PhoneLineIcon,
  contacts: ContactsIcon,
  'team-chat': MessagesIcon,
  forms: FormIcon,
  'forms-inbox': InboxIcon,
  'forms-sent': SendIcon,
  'forms-my': DocumentIcon,
  'forms-packets': PacketIcon,
  'forms-templates': TemplateIcon,
  'forms-automations': WorkflowIcon,
  'forms-newsletters': MailStackIcon,
  more: MoreHorizontalIcon,
  faxes: FaxIcon,
  'website-chat': MessageGlobeIcon,
  activity: ShieldCheckIcon,
  settings: SettingsIcon,
  help: HelpIcon,
}

export function navIcon(id: RouteId | NavGroupId, active: boolean) {
  const Icon = ICONS[id]
  return <Icon size={18} variant={active ? 'filled' : 'outline'} />
}
