/*
 * Edits the two automatic text replies of a line: one for any text, one for texts outside business
 * hours. Both are drawn from one table and kept in one form, and a save builds the rules from the
 * newest stored record. The business hours and time zone come from the parent, because they decide
 * when the second reply applies. If there is no opening day, that reply is shown as off and can't
 * be switched on.
 */
import { Switch } from 'antd'

import { ReplyField } from '#renderer/lineDialogs/autoReply/ReplyField.tsx'
import { Box, ControlRow } from '#renderer/lineDialogs/FormParts.tsx'
import type { LineZone } from '#renderer/lineDialogs/useLineZone.ts'
import type { DayHours } from '#renderer/receptionist/hoursString.ts'
import { DEFAULT_REPLIES, isWordless, WORDLESS, type AutoReplyRules } from '#shared/lines/lineSettings.ts'
import { Hint } from '#ui/Hint.tsx'

import { CardSave } from './CardSave.tsx'
import { endsTooEarly, neverOpen, repliesOf, replyRules } from './practiceInfo.ts'
import type { CardProps } from './StoredForm.tsx'
import { useCardForm } from './useCardForm.ts'

/**
 * Each key is also the name of the reply in the form, where replies[key] looks it up. The message
 * is used as the placeholder of an empty field.
 */
const REPLIES = [
  {
    key: 'acknowledgment',
    title: 'Instant acknowledgment',
    note: 'Auto-reply when someone texts your line',
    message: DEFAULT_REPLIES.every,
  },
  {
    key: 'after_hours',
    title: 'After-hours reply',
    note: 'Different reply outside your business hours',
    message: DEFAULT_REPLIES.closed,
  },
] as const

const NEVER_OPEN_NOTE =
  'Practice Information has no opening day, so this would answer every text. Choose your days there first.'

export interface AutoReplyCardProps extends CardProps<Partial<AutoReplyRules>> {
  /** What has to happen before texts go out. */
  waitsFor: string | null
  /**
   * The hours as they stand in the practice form, which may hold edits that aren't saved yet.
   */
  hours: DayHours
  zone: LineZone
  hoursEdited: boolean
}

/**
 * Wrong hours are reported before missing words. An after-hours reply without words doesn't block
 * saving while there is no opening day, since it is shown as off and its field is hidden.
 */
export function AutoReplyCard({ lineId, from, waitsFor, hours, zone, hoursEdited, onSaved }: AutoReplyCardProps) {
  const { form: replies, change: changeReplies, inNewest } = useCardForm(from.data, repliesOf)
  const never = neverOpen(from.data, hours, hoursEdited)
  const isSilent = isWordless(replies.acknowledgment) || (!never && isWordless(replies.after_hours))
  const refusal = endsTooEarly(hours)
    ? 'The business hours in Practice Information end before they start.'
    : isSilent && WORDLESS

  return (
    <>
      {waitsFor && <Hint>Set these up now; they start sending once {waitsFor}.</Hint>}
      {REPLIES.map(({ key, title, note, message }) => {
        const isOff = key === 'after_hours' && never
        // Off for display only: the form keeps its own enabled value, so the reply comes back by
        // itself once an opening day is chosen.
        const reply = { ...replies[key], enabled: replies[key].enabled && !isOff }
        const change = (fields: Partial<typeof reply>) => changeReplies({ [key]: { ...reply, ...fields } })
        return (
          <Box key={key} on={reply.enabled}>
            <ControlRow title={title} note={isOff ? NEVER_OPEN_NOTE : note}>
              <Switch
                aria-label={title}
                disabled={isOff}
                checked={reply.enabled}
                onChange={(enabled) => change({ enabled })}
              />
            </ControlRow>
            {reply.enabled && (
              <ReplyField
                label={`${title}: message`}
                placeholder={message}
                value={reply.message}
                onChange={(text) => change({ message: text })}
              />
            )}
          </Box>
        )
      })}
      <CardSave
        label="Save Auto-Reply"
        savedText="Auto-reply configured"
        failure="Failed to save auto-reply settings"
        refusal={refusal}
        write={async () => {
          // The zone goes first, since the hours in the rules are read in it. If this fails, the
          // rules aren't sent.
          await zone.save()
          await from.save(
            (newest) => replyRules(newest, inNewest(newest), hours, hoursEdited),
            (rules) => window.kivo.lines.updateAutoReply(lineId, rules),
          )
        }}
        onSaved={onSaved}
      />
    </>
  )
}
