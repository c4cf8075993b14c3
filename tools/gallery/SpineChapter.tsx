/*
 * Shows a sample day on the time spine, and below it the small marks and AI surfaces that go with
 * it. Day holds the rows as a fixed array and remembers which of them were done; a render leaves
 * those out. The marks keep no state in this module.
 */
import { useState } from 'react'

import { AiMark } from '#ui/ai/AiMark.tsx'
import { AiSurface } from '#ui/ai/AiSurface.tsx'
import { BusySwitch } from '#ui/BusySwitch.tsx'
import { FaxIcon, MessageIcon, PhoneMissedIcon, VideoIcon } from '#ui/icons/icons.ts'
import { NowLine } from '#ui/spine/NowLine.tsx'
import { PhoneDigits } from '#ui/spine/PhoneDigits.tsx'
import { SectionMarker } from '#ui/spine/SectionMarker.tsx'
import { SpineAction } from '#ui/spine/SpineAction.tsx'
import { SpineRow } from '#ui/spine/SpineRow.tsx'
import { StatusDot } from '#ui/spine/StatusDot.tsx'
import { TimeSpine } from '#ui/spine/TimeSpine.tsx'

import { Specimen } from './Specimen.tsx'

function Day() {
  // The ids of the rows that are done. The list only grows, so a row comes back only when Day is
  // mounted anew, for example after a reload.
  const [gone, setGone] = useState<string[]>([])
  // Gives a row its id and the handler that removes it. The handler adds to the list React hands
  // it, not to the one of this render, so two rows finished in quick succession are both kept.
  const task = (id: string) => ({ id, onDone: () => setGone((before) => [...before, id]) })
  // The order is written by hand and nothing sorts it, so a new row has to be put at its time: the
  // now line at 9:12 stands between 9:00 and 9:14. Rows with task() can be done and leave; the
  // visit, the now line and the AI row have no onDone and stay. For a row with task(), the key
  // must equal the id it passes, because the filter below compares the two.
  const rows = [
    <SpineRow
      key="crisis"
      {...task('crisis')}
      time="8:02"
      ampm="am"
      status="urgent"
      title={<button type="button">Crisis call from Maria Lopez</button>}
      icon={PhoneMissedIcon}
      subtitle="Nobody answered. Kivo gave her 988."
      action={<SpineAction>Call back</SpineAction>}
    />,
    <SpineRow
      key="text"
      {...task('text')}
      time="8:40"
      ampm="am"
      status="attention"
      title={<PhoneDigits>(555) 201-4477</PhoneDigits>}
      icon={MessageIcon}
      subtitle="Can I come on Thursday instead?"
      hoverActions={<SpineAction tone="quiet">Spam</SpineAction>}
      action={<SpineAction>Reply</SpineAction>}
    />,
    <SpineRow
      key="visit"
      id="visit"
      kind="visit"
      time="9:00"
      ampm="am"
      title="Ana Reyes"
      icon={VideoIcon}
      subtitle="First visit, 50 minutes"
      action={<SpineAction>Join</SpineAction>}
    />,
    <NowLine key="now" time="9:12" />,
    <SpineRow
      key="ai"
      id="ai"
      kind="ai"
      time="9:14"
      ampm="am"
      title="Kivo answered a new client"
      subtitle="Wants a first appointment, mornings"
    />,
    <SpineRow
      key="fax"
      {...task('fax')}
      time="9:30"
      ampm="am"
      title="Fax from Northside Pharmacy with a very long name that does not fit on one line"
      icon={FaxIcon}
      subtitle="3 pages"
    />,
  ]
  // The filter goes by the element's key, which React types as possibly null, hence String. After
  // onDone of the text row, gone is ['text'] and five of the six elements remain.
  return (
    <TimeSpine aria-label="Today" toastPlacement="inline">
      {rows.filter((row) => !gone.includes(String(row.key)))}
    </TimeSpine>
  )
}

export function SpineChapter() {
  // Day is one element here but two components on the page, so a row done on the light side is
  // still there on the dark one. The two switches differ only in `loading` and their label, to
  // show the busy look beside the normal one.
  return (
    <>
      <Specimen name="A day">
        <div className="gallery-stack">
          <SectionMarker variant="eyebrow">Saturday</SectionMarker>
          <SectionMarker>Needs you</SectionMarker>
          <Day />
        </div>
      </Specimen>
      <Specimen name="Dots, marks and AI surfaces">
        <div className="gallery-stack">
          <div className="gallery-row">
            <StatusDot tone="urgent" />
            <StatusDot tone="attention" />
            <StatusDot tone="ai" />
            <StatusDot tone="quiet" />
            <AiMark>Kivo is writing</AiMark>
            <BusySwitch aria-label="Saved" defaultChecked />
            <BusySwitch aria-label="Saving one" defaultChecked loading />
          </div>
          <div className="kivo-status-hang">
            <StatusDot tone="attention" />
            Her insurance card is missing.
          </div>
          <AiSurface active className="gallery-bubble">
            We’re open until five today. Shall I book you in for four?
          </AiSurface>
        </div>
      </Specimen>
    </>
  )
}
