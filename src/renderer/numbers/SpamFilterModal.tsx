/*
 * Edits which numbers a line rejects. The text still in the number field is part of the dialog's
 * state, beside the switch and the list, so that saving, refusing and warning can all take it into
 * account. `blockedBy` is the one place where typed text joins the list; the "Block" button, the
 * warning about contacts and the save all use it and therefore agree. The contact warning informs
 * but stops nothing.
 */
import { Button } from 'antd'

import './spamFilter.css'
import { ClientWarning, UNCHECKED } from '#renderer/calls/blocked/ClientWarning.tsx'
import { useContactNames } from '#renderer/data/clients/useContactNames.ts'
import { useLacksCards } from '#renderer/data/clients/useLacksCards.ts'
import { MasterSwitch, Row } from '#renderer/lineDialogs/FormParts.tsx'
import { LineDialog, type LineModalProps } from '#renderer/lineDialogs/LineDialog.tsx'
import { formatPhone, readDialled } from '#shared/clients/phone.ts'
import { mapNewest } from '#shared/values/newest.ts'
import { recordOf, textsIn } from '#shared/values/read.ts'
import { andList, dots, plural } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { Labelled } from '#ui/Field.tsx'
import { PlusIcon, XIcon } from '#ui/icons/icons.ts'
import { PhoneField } from '#ui/PhoneField.tsx'
import { useToast } from '#ui/useToast.ts'

interface SpamFilter {
  enabled: boolean
  /** E.164, in the order of blocking. */
  blocked_numbers: string[]
  /** In the field, and not yet in the list. Whoever saves then means to block it too. */
  typed: string
}

/**
 * Serves both as the error under the field and as the reason for refusing a save.
 */
const NOT_US = 'Only US numbers of ten digits can be blocked.'

/**
 * The list as it would be if saved now. With [A, B] stored, typing C gives [A, B, C], and typing B
 * gives [A, B] again, since the set drops the repeat and keeps the order. With the filter off, or
 * with text that isn't a US number, the list comes back unchanged.
 */
function blockedBy({ enabled, blocked_numbers, typed }: SpamFilter): string[] {
  const dialled = readDialled(typed)
  return enabled && dialled.kind === 'us' ? [...new Set([...blocked_numbers, dialled.number])] : blocked_numbers
}

/**
 * Leftover text that isn't a US number refuses the save, but only while the filter is on; with it
 * off the field is hidden and the person couldn't correct it.
 */
export function SpamFilterModal(props: LineModalProps) {
  const { id } = props.line

  async function read(): Promise<SpamFilter> {
    // `recordOf` is applied at both levels, as neither the settings nor the filter within them is
    // taken to have the expected shape.
    const { enabled, blocked_numbers } = recordOf(recordOf(await window.kivo.lines.getSettings(id)).spam_filter)
    // Only a real `true` counts as on. The field starts empty at each reading.
    return { enabled: enabled === true, blocked_numbers: textsIn(blocked_numbers), typed: '' }
  }

  return (
    <LineDialog
      {...props}
      title="Spam Filter"
      savedText="Spam filter saved"
      read={read}
      refusalOf={({ enabled, typed }) => (enabled && typed && readDialled(typed).kind !== 'us' ? NOT_US : null)}
      write={(filter) => {
        // Works out the list from the newest form of the filter rather than from the one first
        // read, so a number that a colleague has blocked meanwhile stays in. `typed` is turned
        // into a number here and never sent as a field.
        const spam_filter = mapNewest(filter, (newest) => ({
          enabled: newest.enabled,
          blocked_numbers: blockedBy(newest),
        }))
        // Names only `spam_filter`; the line's other settings aren't part of this update.
        return window.kivo.lines.update(id, { spam_filter })
      }}
    >
      {(filter, change) => (
        <>
          <MasterSwitch
            title="Block spam calls"
            note="Blocked numbers are rejected instantly — no ring, no voicemail"
            checked={filter.enabled}
            onChange={(enabled) => change({ enabled })}
          />
          {filter.enabled && <Numbers filter={filter} change={change} />}
        </>
      )}
    </LineDialog>
  )
}

interface NumbersProps {
  filter: SpamFilter
  change: (fields: Partial<SpamFilter>) => void
}

/**
 * Mounted only while the filter is on, so `blockedBy` does take the typed number in here.
 */
function Numbers({ filter, change }: NumbersProps) {
  const toast = useToast()
  const { blocked_numbers: blocked, typed } = filter
  const dialled = readDialled(typed)
  // A press of "Save" blocks the typed number, too.
  const meant = blockedBy(filter)
  // Looks up the typed number along with the blocked ones, so the warning can come before "Block"
  // is pressed. The same names label the rows of the list.
  const names = useContactNames(meant)
  // Numbers without a known name fall away, and a name is kept once. Two blocked numbers of one
  // Maya read "Maya is a saved contact", with the singular verb.
  const saved = [...new Set(meant.flatMap((number) => names[number] ?? []))]
  // When contact cards are lacking, a missing name proves nothing, so a typed US number gets the
  // "unchecked" warning instead of none.
  const lacksCards = useLacksCards()
  // Only these kinds show an error during typing. Other text that isn't yet a US number just
  // leaves "Block" disabled, though a save would still refuse it.
  const unreadable = dialled.kind === 'abroad' || dialled.kind === 'invalid' || dialled.kind === 'emergency'

  function add() {
    // The button is disabled in this case, but Enter in the field gets here all the same.
    if (dialled.kind !== 'us') return
    // Leaves the typed text in place, so the person can see which number it was.
    if (blocked.includes(dialled.number)) return toast.info('Already blocked')
    // The list and the field change in one step, so the number is never both listed and still
    // typed.
    change({ blocked_numbers: blockedBy(filter), typed: '' })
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
              onChange={(next) => change({ typed: next })}
              onPressEnter={(event) => {
                // Enter would save the dialog.
                event.preventDefault()
                // Enter does what the "Block" button does.
                add()
              }}
            />
          </div>
          <Button icon={<PlusIcon size={14} />} disabled={dialled.kind !== 'us'} onClick={add}>
            Block
          </Button>
        </Row>
        <ErrorLine>{unreadable && NOT_US}</ErrorLine>
      </Labelled>
      {saved.length > 0 ? (
        <ClientWarning lead={`${andList(saved)} ${saved.length > 1 ? 'are saved contacts' : 'is a saved contact'}.`} />
      ) : (
        dialled.kind === 'us' && lacksCards && <ClientWarning lead={UNCHECKED} />
      )}
      {blocked.length === 0 ? (
        <p className="kivo-spam-filter__none">No numbers blocked yet</p>
      ) : (
        <Labelled label={`${plural(blocked.length, 'number')} blocked`}>
          <ul className="kivo-spam-filter__list">
            {blocked.map((number) => (
              <li key={number}>
                {dots(names[number], formatPhone(number))}
                <ActionButton
                  look="icon"
                  aria-label={`Unblock ${formatPhone(number)}`}
                  onClick={() => change({ blocked_numbers: blocked.filter((one) => one !== number) })}
                >
                  <XIcon size={14} />
                </ActionButton>
              </li>
            ))}
          </ul>
        </Labelled>
      )}
    </>
  )
}
