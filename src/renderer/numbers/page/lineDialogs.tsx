// The dialogs of one line, and the menu that opens them.
import type { ComponentType } from 'react'

import { AutoReplyModal } from '#renderer/lineDialogs/autoReply/AutoReplyModal.tsx'
import { CallRecordingModal } from '#renderer/lineDialogs/CallRecordingModal.tsx'
import { LineMembersModal } from '#renderer/lineDialogs/people/LineMembersModal.tsx'
import { PhoneModal } from '#renderer/lineDialogs/people/PhoneModal.tsx'
import { RingbackMusicModal } from '#renderer/lineDialogs/RingbackMusicModal.tsx'
import { CalendarConfigModal } from '#renderer/numbers/calendar/CalendarConfigModal.tsx'
import { MissedCallTextModal } from '#renderer/numbers/MissedCallTextModal.tsx'
import { CallRoutingModal } from '#renderer/numbers/routing/CallRoutingModal.tsx'
import { SpamFilterModal } from '#renderer/numbers/SpamFilterModal.tsx'
import { VoicemailSettingsModal } from '#renderer/numbers/voicemail/VoicemailSettingsModal.tsx'
import { ConfigureLineStep } from '#renderer/onboarding/configure/ConfigureLineStep.tsx'
import { AiLearningModal } from '#renderer/receptionist/answers/AiLearningModal.tsx'
import { AiAssistantModal } from '#renderer/receptionist/lineOnly/AiAssistantModal.tsx'
import { CampaignReviewModal } from '#renderer/textingRegistration/campaign/CampaignReviewModal.tsx'
import { TollFreeVerificationModal } from '#renderer/textingRegistration/tollFree/TollFreeVerificationModal.tsx'
import { isTollFreeE164 } from '#shared/clients/phone.ts'
import { canTextFrom } from '#shared/lines/lines.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import {
  AiIcon,
  BookOpenIcon,
  ClockIcon,
  DatabaseIcon,
  MessageReplyIcon,
  MusicIcon,
  PhoneForwardedIcon,
  PhoneMissedIcon,
  RecordIcon,
  SettingsIcon,
  SmartphoneIcon,
  SpamIcon,
  TeamIcon,
  VoicemailIcon,
  type KivoIcon,
} from '#ui/icons/icons.ts'

import type { CardDialogProps, DialogName } from './cardDialog.ts'
import { LineSettingsModal } from './LineSettingsModal.tsx'

interface MenuEntry {
  dialog: DialogName
  label: string
  icon: KivoIcon
}

/**
 * Finds the component for a dialog by its name. The keys are optional: 'ehr' is listed in
 * LINE_MENU but has no component here, so a lookup can give undefined and the caller has to handle
 * that.
 */
export const LINE_DIALOGS: { readonly [Name in DialogName]?: ComponentType<CardDialogProps> } = {
  // Takes onOpen out of the props and passes on a callback bound to 'ai', so the routing modal can
  // lead to the AI dialog without knowing any dialog names.
  routing: ({ onOpen, ...props }) => <CallRoutingModal {...props} onSetUpAi={() => onOpen('ai')} />,
  voicemail: VoicemailSettingsModal,
  music: RingbackMusicModal,
  recording: CallRecordingModal,
  spam: SpamFilterModal,
  autoReply: AutoReplyModal,
  missedCallText: MissedCallTextModal,
  calendar: CalendarConfigModal,
  members: LineMembersModal,
  // Bound in the same way as for routing, but leading from the phone dialog to the routing dialog.
  phone: ({ onOpen, ...props }) => <PhoneModal {...props} onOpenRouting={() => onOpen('routing')} />,
  ai: AiAssistantModal,
  teachAi: AiLearningModal,
  // The set-up step is placed in a Dialog here, and it gets single values of the line instead of
  // the line itself. A line without a display name is titled "Set up Line".
  setUp: ({ line, practiceName, onClose, onChanged }) => (
    <Dialog title={`Set up ${line.display_name || 'Line'}`} width={680} footer={null} onClose={onClose}>
      <ConfigureLineStep
        lineId={line.id}
        lineNumber={line.telnyx_number}
        practiceName={practiceName}
        canText={canTextFrom(line)}
        onFinish={() => {
          // Finishing closes the dialog first and then reports the change. Closing the dialog by
          // itself runs only onClose, so nothing is reported then.
          onClose()
          onChanged()
        }}
      />
    </Dialog>
  ),
  settings: LineSettingsModal,
  // The line's number decides the form: a toll-free number gets the verification, any other number
  // the campaign review. onChanged is split from the other props because the two take it
  // differently, the first under its own name and the second only through onSubmitted.
  registration: ({ onChanged, ...props }) =>
    isTollFreeE164(props.line.telnyx_number) ? (
      <TollFreeVerificationModal {...props} onChanged={onChanged} />
    ) : (
      <CampaignReviewModal
        {...props}
        onSubmitted={() => {
          // A submitted campaign closes the dialog and then reports the change, in the same order
          // as the set-up step.
          props.onClose()
          onChanged()
        }}
      />
    ),
}

/**
 * The menu's groups and entries, in the order of the arrays. 'registration' and 'setUp' have a
 * component in LINE_DIALOGS but no entry here, so they have to be opened by some other way than
 * this list. A new dialog needs its name in DialogName first, then a component above, and an entry
 * here if it belongs in the menu.
 */
export const LINE_MENU: readonly { heading: string; entries: readonly MenuEntry[] }[] = [
  {
    heading: 'Calls',
    entries: [
      { dialog: 'routing', label: 'Call Routing', icon: PhoneForwardedIcon },
      { dialog: 'voicemail', label: 'Voicemail', icon: VoicemailIcon },
      { dialog: 'music', label: 'Ringback Music', icon: MusicIcon },
      { dialog: 'recording', label: 'Call Recording', icon: RecordIcon },
      { dialog: 'spam', label: 'Spam Filter', icon: SpamIcon },
    ],
  },
  {
    heading: 'Messaging',
    entries: [
      { dialog: 'autoReply', label: 'Auto-Reply', icon: MessageReplyIcon },
      { dialog: 'missedCallText', label: 'Missed-Call Text', icon: PhoneMissedIcon },
    ],
  },
  {
    heading: 'AI & Integrations',
    entries: [
      { dialog: 'ai', label: 'AI Assistant', icon: AiIcon },
      { dialog: 'teachAi', label: 'Teach AI', icon: BookOpenIcon },
      { dialog: 'ehr', label: 'EHR Integration', icon: DatabaseIcon },
      { dialog: 'calendar', label: 'Calendar', icon: ClockIcon },
    ],
  },
  {
    heading: 'Manage',
    entries: [
      { dialog: 'members', label: 'Team Members', icon: TeamIcon },
      { dialog: 'phone', label: 'Phone', icon: SmartphoneIcon },
      { dialog: 'settings', label: 'Line Settings', icon: SettingsIcon },
    ],
  },
]
