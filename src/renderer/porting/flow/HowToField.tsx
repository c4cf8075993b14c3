/*
 * Puts a "How to find this" link on a form field when the carrier's guide has an entry for it. The
 * link sends the field's name to the flow, and flow.howTo then says which explanation is open.
 */
import { itemForField } from '#renderer/porting/guides/guideFor.ts'
import type { GuideField } from '#renderer/porting/guides/guideParts.ts'
import { HowToFind, HowToLink } from '#renderer/porting/guides/HowToFind.tsx'
import { Field, type FieldProps } from '#ui/Field.tsx'

import { guideOf } from './flowView.ts'
import type { KeepNumberState } from './useKeepNumber.ts'

/** The open "How to find this"; null while there is none. */
export function HowToPanel({ keep: { flow, send } }: { keep: KeepNumberState }) {
  const guide = guideOf(flow)
  const field = flow.howTo as GuideField | null
  // Without a guide, an open field or an entry for that field, the panel renders nothing.
  const found = guide && field && itemForField(guide, field)
  return found && <HowToFind guide={guide} {...found} onClose={() => send({ type: 'howTo', field })} />
}

export interface HowToFieldProps extends Omit<FieldProps, 'action' | 'error'> {
  keep: KeepNumberState
  /** The guide's name of what the field asks for. */
  about?: GuideField
  error: string | undefined
  compact: boolean
}

/** A field that the carrier's guide explains. */
export function HowToField({ keep, about, error, compact, ...field }: HowToFieldProps) {
  const { flow, send } = keep
  const guide = guideOf(flow)
  // All three are needed, so a field without `about` stays a plain one. In the compact layout the
  // panel opens right below the field; otherwise the caller has to place HowToPanel.
  const isExplained = guide && about && itemForField(guide, about)
  return (
    <>
      <Field
        {...field}
        error={error}
        announce
        action={isExplained && <HowToLink onClick={() => send({ type: 'howTo', field: about })} />}
      />
      {compact && isExplained && flow.howTo === about && <HowToPanel keep={keep} />}
    </>
  )
}
