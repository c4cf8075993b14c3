/*
 * Shows buttons, form fields and overlays side by side, the project's own next to those of antd,
 * so that their looks can be compared on one page. Most specimens are fixed markup that keeps no
 * state here. What opens above the page needs hooks and click handlers, so Overlays holds these
 * and ButtonChapter places it among the other specimens. Nothing chosen or typed is passed on.
 */
import { App, Button, Checkbox, DatePicker, Input, Radio, Select, Switch, TimePicker, Tooltip } from 'antd'

import { ActionButton } from '#ui/ActionButton.tsx'
import { useConfirm } from '#ui/dialogs/useConfirm.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { PasswordField } from '#ui/PasswordField.tsx'
import { RowMenu } from '#ui/RowMenu.tsx'
import { useToast } from '#ui/useToast.ts'

import { Specimen } from './Specimen.tsx'

/**
 * The select below starts at "main", which has to match a value here; antd shows the bare value
 * instead of a label when no option fits.
 */
const LINES = [
  { value: 'main', label: 'Front desk' },
  { value: 'after', label: 'After hours' },
]

function Overlays() {
  // Reads the nearest antd App above this component, so the gallery has to be rendered inside one.
  // Outside it the object has no info method, and pressing Notice would throw.
  const { notification } = App.useApp()
  const toast = useToast()
  // The Question button discards the outcome with void, so nothing in this chapter follows from
  // either answer.
  const confirm = useConfirm()
  // Shared by the menu's entries, the disabled one included: if that entry could be chosen after
  // all, this toast would give it away.
  const chosen = () => toast.info('Chosen')
  // The pickers and the password field get neither a value nor a change handler, so each keeps its
  // own state until the chapter is unmounted. The time format has no leading zero and a lower-case
  // suffix: 14:05 reads "2:05 pm".
  return (
    <div className="gallery-row">
      <Button onClick={() => toast.success('Saved')}>Toast</Button>
      <Button onClick={() => toast.error('The text wasn’t sent.')}>Failure</Button>
      <Button onClick={() => notification.info({ title: 'Ana called 911', description: 'From Front desk' })}>
        Notice
      </Button>
      <Button
        onClick={() => void confirm({ title: 'Send it now?', confirmLabel: 'Send', text: 'It is late in Denver.' })}
      >
        Question
      </Button>
      <RowMenu
        label="Menu"
        items={[
          { label: 'Change lines…', onSelect: chosen },
          { label: 'Reset two-step sign-in…', onSelect: chosen, disabled: true },
          'divider',
          { label: 'Remove from practice…', onSelect: chosen, danger: true },
        ]}
      />
      <Tooltip title="Calls ring here">
        <Button>Tip</Button>
      </Tooltip>
      <DatePicker aria-label="Day" />
      <div>
        <PasswordField aria-label="Password" />
      </div>
      <TimePicker aria-label="Time" use12Hours format="h:mm a" />
    </div>
  )
}

/**
 * Fields given defaultValue or defaultChecked can be changed by hand, as React reads these only on
 * the first render. The lone radio is given checked instead, so it stays chosen whatever is
 * pressed. The error status on the full name is fixed too and doesn't depend on the text.
 */
export function ButtonChapter() {
  // The card's box is 60 pixels high so that its two paragraphs overflow and it has to scroll. It
  // takes a tabIndex of 0 so that the keyboard can reach and scroll it, and a role and label so
  // that a screen reader can name that stop.
  return (
    <>
      <Specimen name="Buttons of the screens">
        <div className="gallery-row">
          <ActionButton look="filled">New text</ActionButton>
          <ActionButton>Call back</ActionButton>
          <ActionButton look="square" aria-label="Add">
            +
          </ActionButton>
          <ActionButton look="filled" disabled>
            New text
          </ActionButton>
          <ActionButton disabled aria-busy>
            Trying…
          </ActionButton>
          <LinkButton>Mark done</LinkButton>
          <LinkButton tone="urgent">Block this number</LinkButton>
        </div>
      </Specimen>
      <Specimen name="Framework controls">
        <div className="gallery-stack">
          <div className="gallery-row">
            <Button type="primary">Save</Button>
            <Button>Cancel</Button>
            <Button type="primary" danger>
              Delete
            </Button>
            <Button type="text">Later</Button>
            <Button disabled>Save</Button>
          </div>
          <div className="gallery-row">
            <Input placeholder="Name" aria-label="Name" style={{ width: 200 }} />
            <Input defaultValue="Maria Lopez" status="error" aria-label="Full name" style={{ width: 200 }} />
            <Select options={LINES} defaultValue="main" aria-label="Line" style={{ width: 160 }} />
          </div>
          <Input.TextArea placeholder="Note" aria-label="Note" showCount maxLength={160} rows={3} />
          <div className="gallery-row">
            <Switch defaultChecked aria-label="Ring this computer" />
            <Switch aria-label="Ring at night" />
            <Checkbox defaultChecked>Remember</Checkbox>
            <Radio checked>Clients</Radio>
          </div>
        </div>
      </Specimen>
      <Specimen name="What opens above a page">
        <Overlays />
      </Specimen>
      <Specimen name="Card">
        <div className="kivo-card">
          <h4 className="kivo-text-heading">Today</h4>
          <p className="kivo-text-quiet">Two visits, one callback.</p>
          <div
            className="kivo-scrollarea"
            tabIndex={0}
            role="group"
            aria-label="A scrolling box"
            style={{ height: 60 }}
          >
            <p>Lunch is at noon. The afternoon starts with a new client at one, and a call to the pharmacy follows.</p>
            <p>Then a visit at three.</p>
          </div>
        </div>
      </Specimen>
    </>
  )
}
