/*
 * Fills one TimeSpine with generated rows, so that scrolling and rendering can be judged at a size
 * no real day reaches. The number of rows is read from the address and the rows are built once,
 * when the module loads; a render only turns them into elements.
 */
import { SpineAction } from '#ui/spine/SpineAction.tsx'
import { SpineRow } from '#ui/spine/SpineRow.tsx'
import { spineTime } from '#ui/spine/spineText.ts'
import { TimeSpine } from '#ui/spine/TimeSpine.tsx'

/**
 * With ?rows=500 this is 500, and without the parameter 10,000. Text that is no number gives NaN,
 * which Array.from treats as a length of 0, so the list is empty.
 */
const count = Number(new URLSearchParams(location.search).get('rows') ?? 10_000)
/**
 * The index is passed as minutes, and Date carries what goes over the hour: index 75 gives 9:15.
 * The rows therefore run one minute apart, past midnight into the following days.
 */
const ROWS = Array.from({ length: count }, (_, index) => ({
  id: `row-${index}`,
  ...spineTime(new Date(2026, 0, 1, 8, index)),
  title: `Call ${index + 1}`,
}))

/** Ten thousand rows, or as many as the address asks for, to scroll and to measure. */
export function LongListChapter() {
  return (
    <div className="gallery-frame gallery-long" tabIndex={0} role="group" aria-label="A long list">
      <TimeSpine aria-label="Calls">
        {ROWS.map(({ id, time, ampm, title }) => (
          <SpineRow
            key={id}
            id={id}
            time={time}
            ampm={ampm}
            status="attention"
            title={title}
            subtitle="Wants to move a visit"
            action={<SpineAction>Call back</SpineAction>}
            onDone={() => {}}
          />
        ))}
      </TimeSpine>
    </div>
  )
}
