import './spamFilter.css'
import { Button } from 'antd'
import { useState } from 'react'

import { MasterSwitch, Row } from '#renderer/lineDialogs/FormParts.tsx'
import { LineDialog, type LineModalProps } from '#renderer/lineDialogs/LineDialog.tsx'
import { formatPhone, readDialled } from '#shared/phone.ts'
import { recordOf, textsIn } from '#shared/read.ts'
import { plural } from '#shared/words.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { Labelled } from '#ui/Field.tsx'
import { PlusIcon, XIcon } from '#ui/icons/icons.ts'
import { PhoneField } from '#ui/PhoneField.tsx'
import { useToast } from '#ui/useToast.ts'

interface SpamFilter {
  enabled: boolean
  /** E.164, in the order of blocking. */
  blocked_numbers: string[]
}

export function SpamFilterModal(props: LineModalProps) {
  const { id } = props.line

  async function read(): Promise<SpamFilter> {
    const { enabled, blocked_numbers } = recordOf(recordOf(await window.kivo.lines.getSettings(id)).spam_filter)
    return { enabled: enabled === true, blocked_numbers: textsIn(blocked_numbers) }
  }

  return (
    <LineDialog
      {...props}
      title="Spam Filter"
      savedText="Spam filter saved"
      read={read}
      write={(spam_filter) => window.kivo.lines.update(id, { spam_filter })}
    >
      {({ enabled, blocked_numbers }, change) => (
        <>
          <MasterSwitch
            title="Block spam calls"
            note="Blocked numbers are rejected instantly — no ring, no voicemail"
            checked={enabled}
            onChange={(on) => change({ enabled: on })}
          />
          {enabled && <Numbers blocked={blocked_numbers} onChange={(next) => change({ blocked_numbers: next })} />}
        </>
      )}
    </LineDialog>
  )
}

function Numbers({ blocked, onChange }: { blocked: string[]; onChange: (blocked: string[]) => void }) {
  const toast = useToast()
  const [typed, setTyped] = useState('')
  const dialled = readDialled(typed)
  const unreadable = dialled.kind === 'abroad' || dialled.kind === 'invalid' || dialled.kind === 'emergency'

  function add() {
    if (dialled.kind !== 'us') return
    if (blocked.includes(dialled.number)) return toast.info('Already blocked')
    onChange([...blocked, dialled.number])
    setTyped('')
  }

  return (
    <>
      <Labelled label="Block a number">
        <Row>
          <div className="kivo-spam-filter__field">
            <PhoneField
              aria-label="Block a number"
              placeholder="(555) 000-0001"
              status={unreadable ? 'error' : ''}
              value={typed}
              onChange={setTyped}
              onPressEnter={(event) => {
                // Enter would save the dialog.
                event.preventDefault()
                add()
              }}
            />
          </div>
          <Button icon={<PlusIcon size={14} />} disabled={dialled.kind !== 'us'} onClick={add}>
            Block
          </Button>
        </Row>
        <ErrorLine>{unreadable && 'Only US numbers of ten digits can be blocked.'}</ErrorLine>
      </Labelled>
      {blocked.length === 0 ? (
        <p className="kivo-spam-filter__none">No numbers blocked yet</p>
      ) : (
        <Labelled label={`${plural(blocked.length, 'number')} blocked`}>
          <ul className="kivo-spam-filter__list">
            {blocked.map((number) => (
              <li key={number}>
                {formatPhone(number)}
                <button
                  type="button"
                  className="kivo-btn-icon"
                  aria-label={`Unblock ${formatPhone(number)}`}
                  onClick={() => onChange(blocked.filter((one) => one !== number))}
                >
                  <XIcon size={14} />
                </button>
              </li>
            ))}
          </ul>
        </Labelled>
      )}
    </>
  )
}
