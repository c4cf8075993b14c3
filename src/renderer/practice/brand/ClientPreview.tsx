/*
 * Draws a still picture of a form, a booking page or an email under a head with the practice's
 * logo and name. The head is shared, and `kind` picks the body below it. The brand colour is not a
 * prop: the editor sets it as a custom property on the element around this one.
 */
import './clientPreview.css'
import { initialsOf } from './brandMark.ts'

export type PreviewKind = 'form' | 'booking' | 'email'

interface ClientPreviewProps {
  kind: PreviewKind
  name: string
  /**
   * Null puts the initials of `name` where the logo would be.
   */
  logo: string | null
}

/** A picture of what clients get, in the practice's look. Nothing in it works, so screen readers pass over it. */
export const ClientPreview = ({ kind, name, logo }: ClientPreviewProps) => (
  <div className="kivo-client-preview" aria-hidden>
    <div className="kivo-client-preview__head">
      {logo ? <img src={logo} alt="" /> : <span className="kivo-client-preview__mark">{initialsOf(name)}</span>}
      <strong>{name}</strong>
    </div>
    {kind === 'email' && <Email name={name} />}
    {kind === 'booking' && <Booking />}
    {kind === 'form' && <Form />}
  </div>
)

const Email = ({ name }: { name: string }) => (
  <>
    <p className="kivo-client-preview__title">You have a form to fill in</p>
    <p>{name} sent you a form before your first visit. It takes about 5 minutes.</p>
    <span className="kivo-client-preview__button">Open the form</span>
  </>
)

/**
 * Each time is also a React key, so no two may be equal. One of them has to stay '10:30 am', or no
 * time is marked and the button below names one that isn't offered.
 */
const TIMES = ['9:00 am', '10:30 am', '1:00 pm', '3:30 pm']

const Booking = () => (
  <>
    <p className="kivo-client-preview__title">Book a first visit</p>
    <p>Tuesday, Nov 10</p>
    <div className="kivo-client-preview__times">
      {TIMES.map((time) => (
        <span key={time} className="kivo-client-preview__choice" data-on={time === '10:30 am'}>
          {time}
        </span>
      ))}
    </div>
    <span className="kivo-client-preview__button">Book 10:30 am</span>
  </>
)

/**
 * Fields and choices are spans and not inputs, so the keyboard can't land inside a picture that is
 * hidden from screen readers.
 */
const Form = () => (
  <>
    <p className="kivo-client-preview__title">Contact us</p>
    <p>Your name</p>
    <span className="kivo-client-preview__field" />
    <p>Phone or email</p>
    <span className="kivo-client-preview__field" />
    <p>What are you looking for?</p>
    <span className="kivo-client-preview__choice" data-on>
      Individual therapy
    </span>
    <span className="kivo-client-preview__choice">Couples counseling</span>
    <span className="kivo-client-preview__button">Send</span>
  </>
)
