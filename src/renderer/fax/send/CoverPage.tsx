/*
 * Draws a small likeness of a fax cover page from what the sender has entered so far. The sheet is
 * laid out at one fixed width and then scaled as a whole, so lines break at the same places at
 * every preview size. Missing values are expected, as the form may be half filled.
 */
import './coverPage.css'
import { formatPhone } from '#shared/clients/phone.ts'
import type { FaxNumber } from '#shared/practice/fax.ts'
import { formatDate } from '#shared/time/day.ts'
import { dots } from '#shared/values/words.ts'
import { useNow } from '#ui/useNow.ts'

/**
 * The layout width in CSS pixels, which `coverPage.css` has to agree with. A preview 306 wide is
 * scaled by 306 / 612 = 0.5.
 */
const SHEET_WIDTH = 612

export interface CoverPageProps {
  practice: string
  /**
   * Undefined leaves the sender's number and its display name out, while the practice still shows.
   */
  from: FaxNumber | undefined
  to: string | null
  toName: string | null
  /** Including the cover page. */
  pages: number
  /**
   * Blank text, including mere spaces, drops the subject row; the note below works the same way.
   */
  subject: string
  note: string
}

/** A preview: the service prints the page that goes out. */
export function CoverPage({
  practice,
  from,
  to,
  toName,
  pages,
  subject,
  note,
  width,
}: CoverPageProps & { width: number }) {
  // One reading serves both the date and the clock, so the two can't disagree around midnight.
  const now = useNow().getTime()
  // The keys are the printed labels, and their order here is the order on the sheet. A dash stands
  // in while there is no recipient. For a blank subject the spread adds no key, so no empty row is
  // left.
  const rows = {
    To: dots(toName, formatPhone(to)) || '—',
    From: dots(practice, formatPhone(from?.phoneNumber)),
    Date: `${formatDate(now, 'longDate')} at ${formatDate(now, 'clock')}`,
    Pages: `${pages} (including this cover page)`,
    ...(subject.trim() && { Subject: subject.trim() }),
  }
  // To assistive technology the preview is a single labelled image, not text to read through. The
  // outer box takes the real width, because scaling the sheet doesn't change the space it takes up
  // in the layout.
  return (
    <div className="kivo-cover-page" role="img" aria-label="Cover page preview" style={{ width }}>
      <div className="kivo-cover-page__sheet" style={{ scale: width / SHEET_WIDTH }}>
        <div className="kivo-cover-page__word">FAX</div>
        <div className="kivo-cover-page__practice">
          {practice}
          <small>{from?.displayName}</small>
        </div>
        {Object.entries(rows).map(([label, value]) => (
          <div key={label} className="kivo-cover-page__row">
            <b>{label}</b>
            {value}
          </div>
        ))}
        {note.trim() && (
          <div className="kivo-cover-page__note">
            <b>Note</b>
            <br />
            {note.trim()}
          </div>
        )}
        <div className="kivo-cover-page__notice">
          This fax may hold protected health information and is meant only for the recipient named above. If it reached
          you by mistake, do not read, copy or share it. Please tell the sender and destroy every page.
        </div>
      </div>
    </div>
  )
}
