// What the builder's page hands to each panel that it mounts. A panel keeps no copy of the document: it hands back a
// whole new one, which becomes one undo step.
import type { Load } from '#renderer/data/reading/useLoad.ts'
import type { BuilderDocument } from '#renderer/formspec/edit/builderDocument.ts'
import type { FormRow, InboxPerson } from '#shared/forms/forms.ts'
import type { FormElement, FormSpec } from '#shared/formspec/formSpec.ts'
import type { BookingCalendar, PracticeBooking } from '#shared/schedule/bookingStep.ts'

import type { SettingsSection, SettingsTab } from './rail.ts'

export interface BuilderBooking extends Omit<PracticeBooking, 'calendars'> {
  /** Visits that were booked on the page carry it. */
  formName: string
  /** Null until they are read. */
  calendars: BookingCalendar[] | null
  /** Some calendars couldn't be read, so one that is missing may still exist. */
  incomplete: boolean
  reload: () => void
}

/** formBuilder/inspector/QuestionEditor.tsx, beside the canvas while an element is selected. */
export interface QuestionEditorProps {
  doc: BuilderDocument
  el: FormElement
  onDoc: (doc: BuilderDocument) => void
  /** The document of this moment, for whoever waited meanwhile. */
  latest: () => BuilderDocument
  onBack: () => void
  onDuplicate: () => void
  onDelete: () => void
  booking: BuilderBooking
  practiceName?: string
  /** The older panel layout only. */
  onHide?: () => void
}

/** formBuilder/settings/FormSettings.tsx, in the places "design", "after", "share" and "settings" of the rail. */
export interface FormSettingsProps {
  form: FormRow
  doc: BuilderDocument
  onDoc: (doc: BuilderDocument) => void
  people: Load<InboxPerson[]>
  practiceName: string
  logoUrl: string | null
  practiceColor: string
  poweredBy: { place: 'forms' | 'booking'; on: boolean } | null
  otherSlugs: string[]
  open: readonly SettingsSection[]
  onToggle: (section: SettingsSection) => void
  tab: SettingsTab
  onTab: (tab: SettingsTab) => void
  /** Reads the form's row again. */
  onServerChange: () => Promise<void>
  onShareWebsite: () => void
  onNavigate: (path: string) => void
  /** Asks first. */
  onUnpublish: () => void
  onHide?: () => void
  /** Of these sections only; the page's rail has already named them. */
  sections?: readonly SettingsSection[]
  bare?: boolean
}

/** formBuilder/share/ShareDialog.tsx, over the page while it is open. */
export interface ShareDialogProps {
  form: FormRow
  onClose: () => void
  onChanged: () => void
  onNavigate: (path: string) => void
  startOnWebsite?: boolean
  /** Not published yet. */
  changes?: number
  publishing?: boolean
  /** Resolves to whether the form was published. */
  onPublish?: () => Promise<boolean>
}

/** formBuilder/inspector/SignupListCallout.tsx, above the canvas in the place "questions". */
export interface SignupListCalloutProps {
  spec: FormSpec
  onSpec: (spec: FormSpec) => void
  practiceName: string
}

/** formBuilder/myForms/MyFormsList.tsx, the page "My forms" while no form is open. */
export interface MyFormsListProps {
  admin: boolean
  onNavigate: (path: string) => void
}
