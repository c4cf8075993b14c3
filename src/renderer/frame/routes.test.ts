/*
 * Compares the names that the route types allow with what the features really provide in `pages`,
 * `sections` and `parts`. The type checker keeps the list of names complete, and the test then
 * holds the merged objects against it, which types alone don't settle.
 */
import { expect, test } from 'vitest'

import { pages, parts, sections } from './routes.tsx'
import type { PageName, PartName } from './shell/feature.ts'
import type { SectionName } from './shell/sectionName.ts'

/**
 * A `Record` over the three name types needs each name once: a missing or an unknown one fails the
 * type check. The `true` values mean nothing; they are there so that the names exist as keys at
 * run time, where types are gone.
 */
const NAMES: Record<PageName | SectionName | PartName, true> = {
  TodayPage: true,
  SchedulePage: true,
  PaymentsPage: true,
  CallsPage: true,
  MessagesPage: true,
  LinesPage: true,
  LinePage: true,
  PortOutRoute: true,
  ContactsPage: true,
  TeamChatPage: true,
  FormsInboxPage: true,
  FormsSentPage: true,
  MyFormsPage: true,
  PacketsPage: true,
  TemplatesPage: true,
  AutomationsPage: true,
  NewslettersPage: true,
  FaxesPage: true,
  ChatbotPage: true,
  AuditLogPage: true,
  SettingsShell: true,
  HelpPage: true,

  NumbersPage: true,
  LineContactsPage: true,
  TeamMessagesPage: true,
  SettingsPage: true,
  ContactPage: true,

  ProfileSection: true,
  SignInSection: true,
  NotificationsSection: true,
  SoundsSection: true,
  ShortcutsSection: true,
  PracticeDetailsSection: true,
  BrandSection: true,
  EmailSettingsSection: true,
  AddressesSection: true,
  TemplatesSection: true,
  TeamSection: true,
  KnowledgeSection: true,
  CallingSection: true,
  MessagingSection: true,
  WebsiteChatSection: true,
  PaymentsSettings: true,
  SecuritySection: true,
  DataSection: true,

  CallControls: true,
  RingService: true,
  RingOnlyStoppedBanner: true,
  UpdateRequiredGate: true,
  UpdateToasts: true,
  OnboardingGate: true,
  OnboardingWizard: true,

  ClosedPracticeScreen: true,
  NeedYouProvider: true,
  PracticeTodosProvider: true,
  SendFormsProvider: true,
  IncidentBanner: true,
  ShellNotices: true,
  UpdateBanner: true,
  ClosedLineReminder: true,
  CallOverlay: true,
  SearchPalette: true,
  SendFaxHost: true,
  AiTab: true,
  CallScreeningSheet: true,
}

// The types promise them all, but only a feature that is listed hands its own over.
test('every page, section and part belongs to a feature', () => {
  // Sorted on both sides, as the order of the features doesn't matter. A name only in the expected
  // list belongs to no listed feature; one only in the merged objects isn't in the types.
  expect(Object.keys({ ...pages, ...sections, ...parts }).toSorted()).toEqual(Object.keys(NAMES).toSorted())
})
