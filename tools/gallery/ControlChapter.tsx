/*
 * Lays out avatars, navigation, choices, status marks, meters and banners in the states they can
 * take, with the awkward ones next to the ordinary. Most are fixed by their props. Choices and
 * Danger are components of their own because they need state: the first keeps what is selected,
 * the second plays through a deletion that takes two tries. Nothing is stored, so a reload brings
 * back the starting state.
 */
import { useState } from 'react'

import { ActionButton } from '#ui/ActionButton.tsx'
import { Avatar } from '#ui/Avatar.tsx'
import { Banner } from '#ui/Banner.tsx'
import { ConfirmDanger } from '#ui/dialogs/ConfirmDanger.tsx'
import { EmergencyBanner } from '#ui/EmergencyBanner.tsx'
import { BellIcon, CalendarIcon, HomeIcon, MessageIcon, PhoneIcon, SettingsIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { Meter } from '#ui/Meter.tsx'
import { NavItem } from '#ui/nav/NavItem.tsx'
import { RadioCardGroup } from '#ui/RadioCardGroup.tsx'
import { SegmentedControl } from '#ui/SegmentedControl.tsx'
import { StatusTag } from '#ui/StatusTag.tsx'
import { TabBar } from '#ui/TabBar.tsx'

import { Specimen } from './Specimen.tsx'

/**
 * A picture held in the address itself, so the avatar needs no file or request. The colour #c98
 * has to be written %23c98, because a bare # would start the fragment and cut the picture off
 * there.
 */
const PICTURE =
  'data:image/svg+xml,%3Csvg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 8 8"%3E%3Cpath fill="%23c98" d="M0 0h8v8H0z"/%3E%3C/svg%3E'

/**
 * These controls show the value they are given, so each needs its own state and setter; without
 * the setter a press would change nothing. Each starting value has to match one of the option
 * values below.
 */
function Choices() {
  const [look, setLook] = useState('system')
  const [tab, setTab] = useState('all')
  // The type is spelled out because 'client' alone would infer a plain string, and this state also
  // admits null for no choice.
  const [who, setWho] = useState<string | null>('client')
  // The tabs cover three cases of a count: none given, 3, and 0. The appearance and the cards each
  // include a disabled option, which can be compared with its neighbours.
  return (
    <div className="gallery-stack">
      <div className="gallery-row">
        <SegmentedControl
          aria-label="Appearance"
          value={look}
          onChange={setLook}
          options={[
            { value: 'system', label: 'System' },
            { value: 'light', label: 'Light' },
            { value: 'dark', label: 'Dark' },
            { value: 'print', label: 'Print', disabled: true },
          ]}
        />
      </div>
      <TabBar
        aria-label="Calls"
        value={tab}
        onChange={setTab}
        items={[
          { value: 'all', label: 'All' },
          { value: 'missed', label: 'Missed', count: 3 },
          { value: 'blocked', label: 'Blocked', count: 0 },
        ]}
      />
      <RadioCardGroup
        aria-label="Who asked to cancel?"
        value={who}
        onChange={setWho}
        options={[
          { value: 'client', label: 'The client', description: 'Their late fee applies.', meta: 'Usual' },
          { value: 'practice', label: 'The practice', description: 'No fee.' },
          { value: 'other', label: 'Somebody else', disabled: true },
        ]}
        footer="Maria gets a text either way."
      />
    </div>
  )
}

/**
 * Walks through a confirmation that has to be given twice. The first press waits and leaves the
 * dialog open; the second waits and closes it. Cancelling closes it at any point without touching
 * tried.
 */
function Danger() {
  // Kept here and never set back, so the first try happens once per mount. After it, even a dialog
  // that was cancelled and opened again closes on its first confirmation.
  const [tried, setTried] = useState(false)
  // Set by the link, and cleared by cancelling or by a confirmation after the first.
  const [open, setOpen] = useState(false)
  return (
    <>
      <LinkButton tone="urgent" onClick={() => setOpen(true)}>
        Delete contact
      </LinkButton>
      <ConfirmDanger
        open={open}
        title="Delete Maria Lopez?"
        consequences={['Her notes and tags are gone on every computer.', 'Calls and texts stay.']}
        confirmText="DELETE"
        confirmLabel="Delete contact"
        onConfirm={async () => {
          // The promise that onConfirm returns stays pending for these 1.5 seconds, as it would
          // during a slow deletion, which leaves time to look at the dialog meanwhile.
          await new Promise((done) => setTimeout(done, 1500))
          // The first try fails.
          if (tried) setOpen(false)
          // Takes effect from the next render: the handler now running still holds the old value
          // of tried, so the check above saw false on the first press and sees true on the next.
          setTried(true)
        }}
        onCancel={() => setOpen(false)}
      />
    </>
  )
}

/**
 * The samples are picked for their edges. Names come in lower case, with a title, and as a bare
 * "?" without letters; counts run from 2 to 250. The meters stand at about 25% (1240 of 5000), at
 * 108% (5400 of 5000), past the limit, and at a fraction (38.5 of 60). Sidebar entries leave
 * expanded out, or set it to true or false, which are three separate cases.
 */
export function ControlChapter() {
  // The status tags are drawn twice, plain and strong, with six tones and one icon tag in each
  // row, 14 in all. The tones are marked as const so that they keep their literal types; otherwise
  // they would widen to string. The banners' empty handlers change nothing here, so a banner stays
  // in view after its buttons are pressed.
  return (
    <>
      <Specimen name="Avatars">
        <div className="gallery-row">
          <Avatar name="front desk team" size={22} />
          <Avatar name="Maria Lopez" />
          <Avatar name="dr. north clinic" size={36} tone="soft" />
          <Avatar name="?" size={56} />
          <Avatar name="Ana Reyes" size={56} src={PICTURE} />
        </div>
      </Specimen>
      <Specimen name="Sidebar">
        <div className="gallery-row gallery-top">
          <nav className="gallery-sidebar" aria-label="Sidebar">
            <NavItem label="Today" icon={<HomeIcon size={18} />} active />
            <NavItem label="Calls" icon={<PhoneIcon size={18} />} count={4} />
            <NavItem label="Messages" icon={<MessageIcon size={18} />} count={250} dot="tint" />
            <NavItem label="Schedule" icon={<CalendarIcon size={18} />} expanded />
            <NavItem label="Waitlist" sub count={2} />
            <NavItem label="Hours" sub active />
            <NavItem label="Lines" icon={<BellIcon size={18} />} expanded={false} dot="coral" />
            <NavItem label="Settings" icon={<SettingsIcon size={18} />} expanded={false} count={7} />
          </nav>
          <nav className="gallery-sidebar gallery-rail" aria-label="Rail">
            <NavItem collapsed label="Today" icon={<HomeIcon />} active />
            <NavItem collapsed label="Calls" icon={<PhoneIcon />} count={4} dot="coral" />
            <NavItem collapsed label="Messages" icon={<MessageIcon />} count={250} dot="tint" />
          </nav>
        </div>
      </Specimen>
      <Specimen name="Choices">
        <Choices />
      </Specimen>
      <Specimen name="Status, links and meters">
        <div className="gallery-stack">
          {[false, true].map((strong) => (
            <div key={String(strong)} className="gallery-row">
              {(['tint', 'attention', 'urgent', 'neutral', 'muted', 'ai'] as const).map((tone) => (
                <StatusTag key={tone} tone={tone} strong={strong}>
                  {tone}
                </StatusTag>
              ))}
              <StatusTag tone="tint" icon={<PhoneIcon size={14} />} strong={strong}>
                Calling
              </StatusTag>
            </div>
          ))}
          <div className="gallery-row">
            <LinkButton>Call back</LinkButton>
            <LinkButton tone="urgent">Block this number</LinkButton>
            <LinkButton disabled>Mark done</LinkButton>
            <Danger />
          </div>
          <Meter label="Texts" used={1240} limit={5000} unit="texts" />
          <Meter label="Fax pages" used={5400} limit={5000} tone="attention" note="Extra pages cost 5 cents each." />
          <Meter label="AI minutes" used={38.5} limit={60} tone="ai" />
        </div>
      </Specimen>
      <Specimen name="Banners">
        <div className="gallery-stack">
          <Banner action="Add one" onAction={() => {}}>
            This line has no 911 address.
          </Banner>
          <Banner tone="urgent" title="Ana called 911" onDismiss={() => {}}>
            From Front desk, a minute ago.
          </Banner>
          <Banner tone="neutral" onDismiss={() => {}}>
            Kivo was updated last night.
          </Banner>
          <Banner
            tone="info"
            title="Move your number to Kivo"
            actions={
              <>
                <ActionButton>Start</ActionButton>
                <LinkButton>Later</LinkButton>
              </>
            }
          >
            Your old phone company stays in charge until the day of the move.
          </Banner>
          <EmergencyBanner slot="locationUnconfirmed" onAction={() => {}} />
          <EmergencyBanner slot="noCallsHere" onAction={() => {}} />
        </div>
      </Specimen>
    </>
  )
}
