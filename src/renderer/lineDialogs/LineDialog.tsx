import './lineDialog.css'
import { useState, type ReactNode } from 'react'

import { useAction } from '#renderer/data/saving/useAction.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import { canTextFrom, type ServerLine } from '#shared/lines/lines.ts'
import type { Newest } from '#shared/values/newest.ts'
import { dots } from '#shared/values/words.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { Fields } from '#ui/Field.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { LoadError } from '#ui/states/LoadError.tsx'
import { useToast } from '#ui/useToast.ts'

import { UNSURE_SAVE } from './unsureSave.ts'
import { useLineRecord } from './useLineRecord.ts'

/** What every dialog of a line takes. It is mounted while it is open, and for one line. */
export interface LineModalProps {
  line: Pick<ServerLine, 'sms_enabled'> & { id: string; display_name: string; telnyx_number: string }
  onClose: () => void
  /** After a save, before `onClose`. */
  onChanged: () => void
}

/** What a switch for automatic texts says: that they wait, or else what they do. */
export const autoTextNote = (line: LineModalProps['line'], note: string): string =>
  canTextFrom(line) ? note : 'Texting isn’t on for this number yet. Nothing is sent until it is.'

export interface LineDialogProps<Value> extends LineModalProps {
  title: string
  width?: number
  read: () => Promise<Value>
  write: (value: Newest<Value>) => Promise<unknown>
  canSave?: (value: Value) => boolean
  /** Why the record can't be saved; said on "Save", beside the button, since the field may be scrolled away. */
  refusalOf?: (value: Value) => string | null
  savedText: string
  failure?: string
  /** What kept the record from being saved has been put right since. */
  errorGone?: boolean
  children: (value: Value, change: (fields: Partial<Value>) => void) => ReactNode
}

const CHANGED = 'These settings have been changed elsewhere. Check them and save again.'

/**
 * Reads one record of a line, lets `children` edit it, and saves it whole. It is read again before, so that a colleague's
 * change of other fields stays. Fields that belong together must be changed in one call.
 */
export function LineDialog<Value extends object>(props: LineDialogProps<Value>) {
  const { line, title, width = 520, canSave = () => true, failure = 'Failed to save', onClose } = props
  const toast = useToast()
  const { value, change, failed, reload, mergeNewest } = useLineRecord(props.read)
  /** "Save" was pressed on a record that can't be saved. What still stops it is shown until it is put right. */
  const [refused, setRefused] = useState(false)
  const refusal = value && props.refusalOf?.(value)
  async function write() {
    const merged = await mergeNewest()
    const message = props.refusalOf?.(merged) ?? (canSave(merged) ? null : CHANGED)
    return message ? { ok: false, message } : props.write(merged)
  }
  const save = useAction(write, {
    failure,
    codes: UNSURE_SAVE,
    check: props.onChanged,
    inline: true,
    onDone() {
      toast.success(props.savedText)
      props.onChanged()
      onClose()
    },
  })

  return (
    <Dialog
      title={
        <>
          {title}
          <span className="kivo-text-quiet kivo-line-dialog__line">
            {dots(line.display_name, formatPhone(line.telnyx_number))}
          </span>
        </>
      }
      width={width}
      centered
      onClose={onClose}
      busy={save.busy}
      error={(refused && refusal) || (!props.errorGone && save.error)}
      action={{
        label: 'Save',
        disabled: !value || !canSave(value),
        onClick() {
          setRefused(Boolean(refusal))
          if (value && !refusal) save.run()
        },
      }}
    >
      <div className="kivo-dialog__scroll">
        {value ? (
          <Fields>{props.children(value, change)}</Fields>
        ) : failed ? (
          <LoadError what="these settings" onRetry={reload} />
        ) : (
          <SkeletonList rows={3} />
        )}
      </div>
    </Dialog>
  )
}
