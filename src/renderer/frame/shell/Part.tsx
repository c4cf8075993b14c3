/*
 * Looks up a component by name, spreads the given props into it and wraps it in a PartGuard, whose
 * notice then reads, say, "The dialer stopped working". memo compares props by identity, so a
 * caller has to pass the same object again for a redraw to be skipped. The cast at the end gives
 * back the generic signature that memo loses, so that a name accepts only its own props.
 */
import { memo, type ComponentType, type ReactNode } from 'react'

import { parts } from '#renderer/frame/routes.tsx'

import type { PartName, PartProps } from './feature.ts'
import { PartGuard } from './PartGuard.tsx'

/** How each part is named when it breaks. */
export const PART_LABELS: Record<PartName, string> = {
  CallControls: 'Call controls',
  RingService: 'Ringing for incoming calls',
  RingOnlyStoppedBanner: 'The ringing notice',
  UpdateRequiredGate: 'The update check',
  UpdateToasts: 'Update notices',
  OnboardingGate: 'Setup',
  OnboardingWizard: 'Setup',
  ClosedPracticeScreen: 'The notice that this practice has closed',
  NeedYouProvider: 'The list of who needs you',
  PracticeTodosProvider: 'The practice’s to-do list',
  SendFormsProvider: 'Sending forms',
  IncidentBanner: 'The service status',
  ShellNotices: 'Practice notices',
  UpdateBanner: 'Update notices',
  ClosedLineReminder: 'The closed-line reminder',
  CallOverlay: 'The dialer',
  SearchPalette: 'Search',
  SendFaxHost: 'Sending faxes',
  AiTab: 'The AI receptionist',
  CallScreeningSheet: 'Call screening',
}

/** Mounts a feature's part inside an error boundary of its own. Opening another page doesn't draw it again. */
export const Part = memo(function Part({ name, props }: { name: PartName; props: object }) {
  // Widened to a plain object because the name isn't narrowed here; the cast signature below is
  // what ties props to name.
  const Registered = parts[name] as ComponentType<object>
  return (
    <PartGuard label={PART_LABELS[name]}>
      <Registered {...props} />
    </PartGuard>
  )
}) as <Name extends PartName>(given: { name: Name; props: PartProps[Name] }) => ReactNode
