import { expect, test } from 'vitest'

import { pages, parts, sections } from './routes.tsx'
import type { PageName, PartName } from './shell/feature.ts'
import type { SectionName } from './shell/sectionName.ts'

type State = 'built' | 'missing'

/** The screens say "Not built yet" for what is missing. Whoever builds it changes its word here. */
const STATES: Record<PageName | SectionName | PartName, State> = {
  TodayPage: 'built',
  SchedulePage: 'built',
  PaymentsPage: 'built',
  CallsPage: 'built',
  MessagesPage: 'built',
  LinesPage: 'built',
  LinePage: 'built',
  PortOutRoute: 'built',
  ContactsPage: 'built',
  TeamChatPage: 'built',
  FormsInboxPage: 'built',
  FormsSentPage: 'built',
  MyFormsPage: 'built',
  PacketsPage: 'built',
  TemplatesPage: 'built',
  AutomationsPage: 'built',
  NewslettersPage: 'built',
  FaxesPage: 'built',
  ChatbotPage: 'built',
  AuditLogPage: 'built',
  SettingsShell: 'built',
  HelpPage: 'built',

  NumbersPage: 'built',
  LineContactsPage: 'built',
  TeamMessagesPage: 'built',
  SettingsPage: 'built',
  ContactPage: 'built',

  ProfileSection: 'built',
  SignInSection: 'built',
  NotificationsSection: 'built',
  SoundsSection: 'built',
  ShortcutsSection: 'built',
  PracticeDetailsSection: 'built',
  BrandSection: 'built',
  EmailSettingsSection: 'built',
  AddressesSection: 'built',
  TemplatesSection: 'built',
  TeamSection: 'built',
  KnowledgeSection: 'built',
  CallingSection: 'built',
  MessagingSection: 'built',
  WebsiteChatSection: 'built',
  PaymentsSettings: 'built',
  SecuritySection: 'built',
  DataSection: 'built',

  CallControls: 'built',
  RingService: 'built',
  RingOnlyStoppedBanner: 'built',
  UpdateRequiredGate: 'built',
  UpdateToasts: 'built',
  OnboardingGate: 'built',
  OnboardingWizard: 'built',

  ClosedPracticeScreen: 'built',
  NeedYouProvider: 'built',
  PracticeTodosProvider: 'built',
  SendFormsProvider: 'built',
  IncidentBanner: 'built',
  ShellNotices: 'built',
  UpdateBanner: 'built',
  ClosedLineReminder: 'built',
  CallOverlay: 'built',
  SearchPalette: 'built',
  SendFaxHost: 'built',
  AiTab: 'built',
  CallScreeningSheet: 'built',
}

test('the list of missing parts is accurate', () => {
  const handedOver = { ...pages, ...sections, ...parts }
  const stateOf = (name: string): State => (name in handedOver ? 'built' : 'missing')
  expect(Object.fromEntries(Object.keys(STATES).map((name) => [name, stateOf(name)]))).toEqual(STATES)
})
