import type { LineRecord } from '#shared/lines/lines.ts'

export type DialogName =
  | 'routing'
  | 'voicemail'
  | 'music'
  | 'recording'
  | 'spam'
  | 'autoReply'
  | 'missedCallText'
  | 'ai'
  | 'teachAi'
  | 'ehr'
  | 'calendar'
  | 'members'
  | 'phone'
  | 'settings'
  | 'registration'
  | 'setUp'

export interface CardDialogProps {
  line: LineRecord
  admin: boolean
  practiceName: string
  onClose: () => void
  /** The line may have changed. */
  onChanged: () => void
  /** Opens another dialog of the line on top. */
  onOpen: (dialog: DialogName) => void
}
