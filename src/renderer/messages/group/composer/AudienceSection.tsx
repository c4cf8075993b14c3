/*
 * Lets the user choose who gets a group text and shows what that choice amounts to. The draft and
 * its count belong to the composer; held here are just whether the list is open and whether the
 * last input came from a pointer. A pick goes out through change as a new row, and the row
 * matching draft.row then carries the controls, the summary and the people to call in its details.
 */
import { useRef, useState } from 'react'

import './groupComposer.css'
import { AdminsOnly } from '#renderer/messages/group/AdminsOnly.tsx'
import { GroupAlert, GroupHint, GroupSection } from '#renderer/messages/group/GroupPane.tsx'
import { UnreadCalendars, VisitRows } from '#renderer/messages/group/VisitRows.tsx'
import type { AudienceKind, BulkTextPreview } from '#shared/messages/bulkTexts.ts'
import { formatCount, peopleCount } from '#shared/values/words.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { RadioCardGroup } from '#ui/RadioCardGroup.tsx'

import { TO_GROUPS } from './audienceChoice.ts'
import { AudienceControls } from './AudienceControls.tsx'
import { skippedRows } from './previewWords.ts'
import type { GroupComposer } from './useGroupComposer.ts'
import type { GroupCount } from './useGroupCount.ts'

/**
 * The alert needs sendable to be strictly above daily_limit: with a limit of 200, 200 people pass
 * quietly and 201 bring it up. The texts of skippedRows double as React keys, so no two may be
 * equal.
 */
function Figures({ sendable, skipped, daily_limit }: BulkTextPreview) {
  const leftOut = skippedRows(skipped)
  return (
    <>
      <strong>
        {sendable === 0 ? 'Nobody here can be texted from this line.' : `${peopleCount(sendable)} will get this text.`}
      </strong>
      {leftOut.length > 0 && (
        <>
          <GroupHint>Left out:</GroupHint>
          <ul>
            {leftOut.map((text) => (
              <li key={text}>{text}</li>
            ))}
          </ul>
        </>
      )}
      {sendable > daily_limit && (
        <GroupAlert>
          That’s more than the {formatCount(daily_limit)} people a practice can text in a day. Pick a smaller group.
        </GroupAlert>
      )}
    </>
  )
}

/**
 * An error goes before figures, and the waiting line appears when there is neither. It draws
 * lastPreview, not preview, so earlier figures can stay up during a new count; data-outdated marks
 * them for as long as no current preview exists.
 */
function Summary({ counting, error, preview, lastPreview, retry }: GroupCount) {
  return (
    <div
      className="kivo-text-quiet kivo-group-composer__summary"
      aria-live="polite"
      aria-busy={counting}
      data-outdated={!preview && !!lastPreview}
    >
      {error ? (
        <GroupAlert>
          {error} <LinkButton onClick={retry}>Count again</LinkButton>
        </GroupAlert>
      ) : lastPreview ? (
        <Figures {...lastPreview} />
      ) : (
        <GroupHint>Counting who gets it…</GroupHint>
      )}
    </div>
  )
}

export function AudienceSection(composer: GroupComposer) {
  const { draft, change, count, fixedRow, prefill, hasAudience, isOver, lines, calls } = composer
  // Read at mount alone, so a draft that already has a row starts folded and a later change of
  // draft.row doesn't fold or unfold the list.
  const [open, setOpen] = useState(draft.row === null)
  const withPointer = useRef(false)
  // Some moments open on selected appointments; the row then says where to select them.
  const rows = TO_GROUPS.filter(({ id }) =>
    open ? id !== 'appointment_ids' || id === fixedRow || id === draft.row : id === draft.row,
  )

  // Folding leaves just the picked row, so after a key press the list stays open; otherwise the
  // next arrow key would have no row to move to.
  function pick(row: AudienceKind) {
    change({ row })
    // The arrow keys pick each row on their way.
    if (withPointer.current) setOpen(false)
  }

  // The wrapping div hears pointerdown and keydown as they bubble up from the cards, before the
  // change event calls pick, so withPointer is current by then.
  return (
    <GroupSection
      label="To"
      aside={
        !open && (
          <LinkButton label="Change who gets it" onClick={() => setOpen(true)}>
            Change
          </LinkButton>
        )
      }
    >
      <div onPointerDown={() => (withPointer.current = true)} onKeyDown={() => (withPointer.current = false)}>
        <RadioCardGroup
          compact
          aria-label="To"
          value={draft.row}
          onChange={pick}
          options={rows.map(({ id, label, hint }) => ({
            value: id,
            label,
            description: (id === fixedRow && prefill?.audienceLabel) || hint,
            ...(id === draft.row && {
              meta: count.preview ? peopleCount(count.preview.sendable) : count.counting && 'Counting…',
              details: (
                <div className="kivo-group-composer__controls">
                  <AudienceControls row={id} composer={composer} />
                  {isOver && <GroupAlert>These days are over. Choose the days again.</GroupAlert>}
                  {hasAudience && <Summary {...count} />}
                  <VisitRows label="Call them" visits={calls.toCall} lines={lines} />
                  {calls.toCall.length > 0 && <AdminsOnly />}
                  <VisitRows label="Ask whom they see" visits={calls.unclear} lines={lines} />
                  {composer.callsIncomplete && <UnreadCalendars />}
                </div>
              ),
            }),
          }))}
        />
      </div>
    </GroupSection>
  )
}
