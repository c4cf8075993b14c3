/*
 * Manages who the AI may transfer callers to and explains how a transfer goes. transferOf reads
 * the settings from the record, and edits send the whole transfer object back through change. List
 * and switch are tied together: removing the last target turns transfers off, and saving one turns
 * them on. Targets are looked up in options for their names and to tell whether they still exist,
 * so with null options the page can show less about them.
 */
import { useState } from 'react'

import { nameOfLine } from '#renderer/lines/lineWords.ts'
import { Item } from '#renderer/receptionist/ItemList.tsx'
import type { ServerLine } from '#shared/lines/lines.ts'
import type { AiTransferOptions, TransferSettings, TransferTarget } from '#shared/practice/receptionist.ts'
import { Labelled } from '#ui/Field.tsx'
import { PersonIcon, PhoneLineIcon, PlusIcon, SmartphoneCheckIcon } from '#ui/icons/icons.ts'
import { RowMenu } from '#ui/RowMenu.tsx'

import { AddTransferModal } from './AddTransferModal.tsx'
import { ListCard } from './ListCard.tsx'
import type { SoundsProps } from './Sounds.tsx'
import { lineOf, lineTeamName, personOf } from './summaries.ts'
import { ToggleRow } from './ToggleRow.tsx'
import { MAX_TARGETS, NO_MOBILE, transferOf } from './transfer.ts'

import './transferPage.css'

/**
 * Shown for a target whose person or line isn't found in known options. It stays in the record
 * until it is removed by hand.
 */
const GONE = 'Callers aren’t transferred here any more. Remove it, or add someone else.'

/**
 * The texts serve as list keys too, so no two may be equal.
 */
const STEPS = [
  'The AI tells them who’s calling first.',
  'If they accept, the caller is connected.',
  'If not, the caller comes back to the AI.',
]

export interface TransferPageProps extends SoundsProps {
  line: ServerLine
  /** Null where they aren't known. */
  options: AiTransferOptions | null
}

export function TransferPage({ record, admin, change, line, options }: TransferPageProps) {
  const transfer = transferOf(record)
  const { targets } = transfer
  // Null closes the modal, 'new' adds and a target changes that one. The modal is rendered only if
  // options are there as well.
  const [editing, setEditing] = useState<TransferTarget | 'new' | null>(null)
  // Lays the fields over the current settings, so setTransfer({ enabled: false }) keeps the
  // targets and the choice about the caller's number.
  const setTransfer = (fields: Partial<TransferSettings>) => change({ transfer: { ...transfer, ...fields } })

  function remove(target: TransferTarget) {
    const left = targets.filter(({ id }) => id !== target.id)
    // Turns transfers off with the last target but never on: from two targets to one the switch
    // stays as it was, from one to none it goes off.
    setTransfer({ targets: left, enabled: transfer.enabled && left.length > 0 })
  }

  // Matches by id, so a changed target keeps its place and a new one goes to the end. Transfers
  // are turned on even if they were off before.
  function save(target: TransferTarget) {
    const isKnown = targets.some(({ id }) => id === target.id)
    const next = isKnown ? targets.map((one) => (one.id === target.id ? target : one)) : [...targets, target]
    setTransfer({ targets: next, enabled: true })
    setEditing(null)
  }

  const lineName = nameOfLine(line, 'this line')
  // One line among the targets is enough for the first text, even beside several people. The
  // second reads on from the title of the switch.
  const callerNumber = targets.some(({ kind }) => kind === 'line')
    ? `Transfers to a line always show ${lineName}’s number`
    : `Otherwise they see ${lineName}’s number`

  return (
    <>
      <ToggleRow
        title="Allow transfers"
        sub={null}
        checked={transfer.enabled && targets.length > 0}
        disabled={!admin || targets.length === 0}
        onChange={(enabled) => setTransfer({ enabled })}
      />
      <Labelled label="Who it can transfer to">
        <ListCard
          empty="Nobody yet."
          action={
            admin &&
            !!options &&
            targets.length < MAX_TARGETS && {
              label: 'Add someone',
              icon: <PlusIcon size={16} />,
              // The limit on targets is kept by leaving this button out once MAX_TARGETS is
              // reached; save itself doesn't count.
              onClick: () => setEditing('new'),
            }
          }
        >
          {targets.map((target) => (
            <Target
              key={target.id}
              target={target}
              options={options}
              onChange={admin ? () => setEditing(target) : undefined}
              onRemove={() => remove(target)}
            />
          ))}
        </ListCard>
      </Labelled>
      <Labelled label="What happens">
        <ol className="kivo-text-quiet kivo-transfer-page__steps">
          {STEPS.map((step) => (
            <li key={step}>{step}</li>
          ))}
        </ol>
      </Labelled>
      <ToggleRow
        title="Show the caller’s number to the person"
        sub={callerNumber}
        checked={transfer.show_caller_number !== false}
        disabled={!admin}
        onChange={(show_caller_number) => setTransfer({ show_caller_number })}
      />
      {editing && options && (
        <AddTransferModal
          editing={editing}
          options={options}
          targets={targets}
          onCancel={() => setEditing(null)}
          onSave={save}
        />
      )}
    </>
  )
}

interface TargetProps {
  target: TransferTarget
  /**
   * Null means unknown, so a row must not call its target gone on that ground.
   */
  options: AiTransferOptions | null
  /** Only for someone who may change it. */
  onChange: (() => void) | undefined
  /**
   * Needs no admin check of its own, since the menu that holds it is left out when onChange is
   * undefined.
   */
  onRemove: () => void
}

function Target({ target, options, onChange, onRemove }: TargetProps) {
  const isLine = target.kind === 'line'
  // A missing name alone doesn't prove that the line is gone, as options may be null; isGone tests
  // both.
  const lineName = lineOf(options, target)?.name
  const person = personOf(options, target)
  // A person who isn't found is said to have left only when options are known; otherwise the row
  // just says 'Someone'.
  const name = isLine ? lineTeamName(options, target) : (person?.name ?? (options ? 'Someone who left' : 'Someone'))
  // False for any target while options are null. With options, a person who isn't found gives true
  // and the GONE text, while one who is found without a mobile gives false and gets NO_MOBILE
  // instead.
  const isGone = options !== null && !(isLine ? lineName : person)
  return (
    <Item
      mark={isLine ? <PhoneLineIcon size={18} /> : <PersonIcon size={18} />}
      title={name}
      menu={
        onChange && (
          <RowMenu
            label={`More for ${name}`}
            items={[
              { label: 'Change when', onSelect: onChange },
              { label: 'Remove', danger: true, onSelect: onRemove },
            ]}
          />
        )
      }
    >
      {isLine ? (
        <p className={isGone ? 'kivo-text-warning' : undefined}>
          {isGone ? GONE : lineName && `Rings everyone on the ${lineName} line`}
        </p>
      ) : person?.has_mobile ? (
        <p className="kivo-transfer-page__mobile">
          <SmartphoneCheckIcon size={14} />
          Mobile
        </p>
      ) : (
        <p className="kivo-text-warning">{isGone ? GONE : NO_MOBILE}</p>
      )}
      <p>When: {target.when}</p>
    </Item>
  )
}
