// What a feature registers with the frame. Each is listed in routes.tsx.
import type { ComponentType, ReactNode } from 'react'

import type { NeedSource } from '#renderer/data/needs/removable.ts'
import type { OnboardingStep } from '#renderer/onboarding/gate/stepCopy.ts'
import type { CloseRequest } from '#shared/account/account.ts'
import type { SessionContext } from '#shared/account/session.ts'
import type { ScreeningState } from '#shared/calls/callScreening.ts'
import type { ForwardingRule } from '#shared/lines/lineRouting.ts'
import type { KnownLine, LineRecord, ServerLine } from '#shared/lines/lines.ts'
import type { PracticeHours } from '#shared/lines/practiceHours.ts'
import type { PaymentsCapability } from '#shared/practice/payments.ts'

import type { NavRoute, RouteId } from './navRoutes.ts'
import type { SectionName } from './sectionName.ts'
import type { ShellLines } from './useShellLines.ts'

/** What the shell tells everything that it mounts; each component names what it reads. */
export interface ShellProps {
  session: SessionContext
  /** An owner or an admin of the practice. */
  admin: boolean
  owner: boolean
  /** The lines that the practice has. `myLines` of them are those that the person is on. */
  lines: LineRecord[]
  /** With those that the practice no longer has, for histories. */
  knownLines: KnownLine[]
  /** While it is "unknown", an empty list of lines proves nothing. */
  linesStatus: ShellLines['status']
  /** Empty while nobody knows it. */
  practiceName: string
  /** Reads the lines again; for whoever changed them. */
  onLinesChanged: () => Promise<void>
  onNavigate: (path: string) => void
  onOpenContact: (phone: string) => void
}

/** What everybody gets who shows no history: nothing can be done on a line that is gone, nor is one to be counted. */
type CurrentProps = Omit<ShellProps, 'knownLines'>

/** The rest of the page's address below its own path, decoded. */
interface SubPath {
  subPath: string | undefined
}

interface PhoneToOpen {
  initialPhone: string | undefined
  /** The page has opened it; the address then forgets it. */
  onPhoneConsumed: () => void
}

/** Every page by the name of its component, with what its address adds to the shell's own properties. */
export interface PageAddress {
  TodayPage: object
  SchedulePage: {
    canManage: boolean
    /** Changes each time somebody opens the page, also from the page itself. */
    visit: string
    openSettings: boolean
    settingsCalendar: string | undefined
    openWaitlist: boolean
    focus: { appointmentId: string; at: string | null } | undefined
  }
  PaymentsPage: SubPath & { capability: PaymentsCapability }
  CallsPage: object
  MessagesPage: {
    path: string
    /** The page has opened what the path names; the address then forgets it. */
    onPathConsumed: () => void
  }
  LinesPage: {
    onOpen: (lineId: string) => void
    startAdding: boolean
    /** A number on its way in, whose request opens. */
    transferId: string | null
    /** The page has opened what the address asks for; the address then forgets it. */
    onStartConsumed: () => void
    faxStart: 'number' | 'get' | 'bring' | undefined
    /** The fax number to start with. */
    faxId: string | null
  }
  LinePage: {
    lineId: string
    tab: LineTab
    onTab: (tab: LineTab) => void
    onBack: () => void
    openScreening: boolean
    onOpenScreeningConsumed: () => void
  }
  PortOutRoute: { kind: 'port-out' | 'moved' | 'fax-move' | 'line-move'; id: string }
  ContactsPage: PhoneToOpen
  TeamChatPage: object
  FormsInboxPage: SubPath
  FormsSentPage: SubPath
  MyFormsPage: SubPath
  PacketsPage: SubPath
  TemplatesPage: SubPath
  AutomationsPage: SubPath
  NewslettersPage: SubPath
  FaxesPage: SubPath
  ChatbotPage: object
  AuditLogPage: object
  SettingsShell: {
    sections: { readonly [Name in SectionName]: ComponentType<SectionProps> }
  }
  HelpPage: object

  // The line-only build has these instead of some of the above.
  NumbersPage: {
    /** Starts with the registration for texts, or with how far that is. */
    startTexting: boolean
    onStartConsumed: () => void
  }
  LineContactsPage: object
  TeamMessagesPage: object
  SettingsPage: { onLogout: () => void }
  /** In a drawer above the page. */
  ContactPage: {
    phoneNumber: string
    onBack: () => void
    onContactLoaded: (name: string | null) => void
  }
}

export interface SectionProps extends CurrentProps {
  /** Names a place within the section that a link leads to. */
  focusWord: string | null
  onOpenSection: (key: string) => void
}

/** As they stand in the address of a line's page. */
export const LINE_TABS = ['calls', 'texts', 'ai', 'details', 'move'] as const
export type LineTab = (typeof LINE_TABS)[number]
export type PageName = keyof PageAddress
type HistoryPage =
  | 'TodayPage'
  | 'CallsPage'
  | 'MessagesPage'
  | 'LinePage'
  | 'ContactsPage'
  | 'AuditLogPage'
  | 'NumbersPage'
  | 'LineContactsPage'
  | 'ContactPage'
export type PageProps<Name extends PageName> = (Name extends HistoryPage ? ShellProps : CurrentProps) &
  PageAddress[Name]

/** What a feature shows on the sidebar. Unknown values are left out: a count of 0 means none. */
export interface NavSigns {
  /** What waits on a page. Features may add to the same page. */
  counts?: { readonly [Id in RouteId]?: number | undefined }
  /** Something to look at that isn't a count; never drawn while its page is open. */
  dots?: { readonly [Id in RouteId]?: 'coral' | 'tint' | undefined }
  /** Whether this practice has the pages that not every one has. Absent while nobody knows. */
  available?: { readonly [Id in OptionalRoute]?: boolean | undefined }
}

export type OptionalRoute = 'payments' | 'forms-newsletters'

/** What stays mounted whichever page is open, by the name of its component, with its props. */
export interface PartProps {
  // Mounted by App.
  RingOnlyStoppedBanner: object
  /** Listens to the call card for the life of the page, signed in or not. */
  CallControls: object
  /** Mounted while this computer rings. */
  RingService: object
  UpdateRequiredGate: { signedIn: boolean }
  UpdateToasts: object
  OnboardingGate: { step: OnboardingStep; session: SessionContext; loading: boolean; onComplete: () => void }
  OnboardingWizard: {
    session: SessionContext
    /** The practice has its first line. */
    onLine: () => void
    onComplete: () => void
    onLogout: () => void
  }

  /** In place of the shell, once the practice has closed. */
  ClosedPracticeScreen: { practiceName: string; request: CloseRequest; onSignOut: () => void }

  // Around the shell.
  NeedYouProvider: ShellProps & { children: ReactNode }
  PracticeTodosProvider: CurrentProps & { children: ReactNode }
  SendFormsProvider: CurrentProps & { children: ReactNode }

  // Between the header and the page.
  IncidentBanner: CurrentProps
  ShellNotices: CurrentProps
  UpdateBanner: CurrentProps

  // Above the page; a lock rebuilds them.
  ClosedLineReminder: CurrentProps
  CallOverlay: CurrentProps
  /** Mounted while it is open. */
  SearchPalette: ShellProps & { routes: readonly NavRoute[]; sources: readonly SearchSource[]; onClose: () => void }
  SendFaxHost: CurrentProps

  // On a line's page.
  AiTab: {
    line: ServerLine
    /** Null while the practice has saved none, and while they aren't known. */
    hours: PracticeHours | null
    hoursNotSet: boolean
    hoursUnread: boolean
    admin: boolean
    onRuleSaved: (rule: ForwardingRule) => void
    onHours: () => void
  }
  /** Mounted while it is open. */
  CallScreeningSheet: {
    line: ServerLine
    admin: boolean
    state: ScreeningState
    onClose: () => void
  }
}

export type PartName = keyof PartProps

/** From outside in; each may use those before it. The shell waits for them, so their modules stay small. */
export const PROVIDERS = ['NeedYouProvider', 'PracticeTodosProvider', 'SendFormsProvider'] as const

export interface SearchedFaxes {
  newCount: number
  /** Null while they aren't known. */
  contacts: { id: string; name: string; faxNumber: string; kind: string }[] | null
  number: { name: string; phone: string } | null
  canSend: boolean
  /** Opens the empty send-fax dialog. */
  openSendFax: () => void
  /** Newest first. */
  faxes: { id: string; title: string; label: string; when: string; path: string }[]
}

/** What the search palette looks through besides the pages. It never leaves the page. */
export interface SearchData {
  /** One for each number. */
  contacts: {
    phone: string
    name: string
    /** By which a contact is also found. */
    more?: string
    /** Where the contact opens; by its number if this is missing. */
    path?: string
  }[]
  /** Newest first. `line` is empty while the practice has only one. */
  conversations: { id: string; phone: string; line: string; name: string | null }[]
  forms: { id: string; name: string; live: boolean }[]
  settings: { key: string; label: string; group: string; terms: string; path: string }[]
  /** Null while newsletters are off for the practice. */
  newNewsletterPath: string | null
  fax: SearchedFaxes | null
}

export type SearchSource = (shell: ShellProps) => Promise<Partial<SearchData>>

/** Loads a module that holds a component of the given name. */
type Loads<Name extends string, Props> = () => Promise<{ readonly [Own in Name]: (props: Props) => ReactNode }>

export interface Feature {
  /** Loaded when someone first opens them: `{ FaxesPage: () => import('./FaxesPage.tsx') }`. */
  pages?: { readonly [Name in PageName]?: Loads<Name, PageProps<Name>> }
  /** Sections of the settings, loaded in the same way. */
  sections?: { readonly [Name in SectionName]?: Loads<Name, SectionProps> }
  /** Loaded in the same way when they are first mounted. */
  parts?: { readonly [Name in PartName]?: Loads<Name, PartProps[Name]> }
  /** The feature's own part, read each time the search opens. */
  searchData?: SearchSource
  /** What of this feature refers to something that is about to be removed. */
  needs?: NeedSource
  /** Loads a hook that runs below the providers for as long as the shell is open. */
  navSigns?: () => Promise<{ useNavSigns: (shell: ShellProps) => NavSigns }>
}
