/*
 * Puts the building blocks of a page together as they would stand in a real one: a list with a
 * detail pane, a settings page, an empty and a loading state, and a drawer. The data is made up
 * and most handlers do nothing. Only the selected call and the open drawer are state, and both
 * live in small components of their own. Since Specimen mounts its children twice, the light and
 * the dark side each have their own copy of that state.
 */
import { Button, Switch } from 'antd'
import { useState } from 'react'

import { ActionButton } from '#ui/ActionButton.tsx'
import { CalendarIcon, MessageIcon, PhoneIcon, PhoneMissedIcon } from '#ui/icons/icons.ts'
import { DetailPane } from '#ui/page/DetailPane.tsx'
import { DrawerPanel } from '#ui/page/DrawerPanel.tsx'
import { EmptyState } from '#ui/page/EmptyState.tsx'
import { ListDetailLayout } from '#ui/page/ListDetailLayout.tsx'
import { ListHeader } from '#ui/page/ListHeader.tsx'
import { ListRow } from '#ui/page/ListRow.tsx'
import { Page } from '#ui/page/Page.tsx'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { Toolbar } from '#ui/page/Toolbar.tsx'
import { StatusTag } from '#ui/StatusTag.tsx'

import { Specimen } from './Specimen.tsx'

function Calls() {
  // One id for the whole list, so at most one row is selected at a time. It starts with the row
  // whose details the pane beside it shows.
  const [selected, setSelected] = useState('maria')
  // Builds the props that make a row selectable, to be spread into it. At first row('maria') gives
  // selected true and row('missed') false; a click on the missed call sets the id to 'missed' and
  // the two change places. The ids must differ from row to row, or two would light up together.
  const row = (id: string) => ({ selected: selected === id, onClick: () => setSelected(id) })
  // The rows differ on purpose: a plain one, one with a long subtitle, a status and an urgent
  // title, and one that is urgent as a whole. The last gets no props from row(), so it has no
  // onClick and can't be selected, and the button inside it is its only control.
  return (
    <>
      <ListHeader>Today</ListHeader>
      <ListRow
        icon={<PhoneIcon size={18} />}
        title="Maria Lopez"
        subtitle="Front desk · 4 minutes"
        meta="9:12 AM"
        {...row('maria')}
      />
      <ListRow
        icon={<PhoneMissedIcon size={18} />}
        title="(555) 201-4477"
        subtitle="Called twice and left a voicemail about the appointment on Thursday morning"
        meta="8:40 AM"
        status={<StatusTag tone="tint">New</StatusTag>}
        titleTone="urgent"
        {...row('missed')}
      />
      <ListRow
        icon={<PhoneMissedIcon size={18} />}
        title="Crisis call"
        subtitle="Nobody answered"
        meta="7:58 AM"
        urgent
        {...row('crisis')}
      />
      <ListHeader>Yesterday</ListHeader>
      <ListRow
        icon={<MessageIcon size={18} />}
        title="Not clickable"
        subtitle="With a control of its own"
        trailing={<Button size="small">Call</Button>}
      />
    </>
  )
}

function DrawerSample() {
  // Starts closed. The panel stays mounted either way and learns of a change through its `open`
  // prop, so it can react to closing as well as to opening.
  const [open, setOpen] = useState(false)
  return (
    <>
      <ActionButton onClick={() => setOpen(true)}>Open the drawer</ActionButton>
      <DrawerPanel
        open={open}
        title="New appointment"
        onClose={() => setOpen(false)}
        footerNote="The client gets a text."
        footerActions={<Button type="primary">Book</Button>}
        width={420}
      >
        Pick a time that suits Maria.
      </DrawerPanel>
    </>
  )
}

export function PageChapter() {
  // The detail pane is fixed: openedId is a constant and the selection stays inside Calls, so a
  // click on another row moves the highlight but leaves Maria's text in place. Among the settings
  // rows, the first has only an onClick, the second only a switch, and Voicemail has both, the
  // case where a control sits inside a row that can itself be clicked. The empty handlers are
  // there because a row without onClick would be a different case.
  return (
    <>
      <Specimen name="List and detail">
        <div className="gallery-frame">
          <ListDetailLayout
            listLabel="Calls"
            openedId="maria"
            onBack={() => undefined}
            listHeader={<Toolbar compact title="Calls" />}
            list={<Calls />}
            detail={
              <DetailPane narrow>
                <h2>Maria Lopez</h2>
                <p>Asked for a visit next week, in the morning if it can be. She prefers texts.</p>
              </DetailPane>
            }
          />
        </div>
      </Specimen>
      <Specimen name="Page with settings">
        <div className="gallery-frame">
          <Page
            narrow
            header={
              <Toolbar
                title="Front desk"
                subtitle="(555) 123-4567"
                actions={<ActionButton look="filled">Add a line</ActionButton>}
              />
            }
          >
            <SettingsSection
              title="Ringing"
              description="Who hears a call, and for how long."
              action={<ActionButton look="quiet">Test</ActionButton>}
            >
              <SettingsRow label="Opening hours" value="Mon to Fri, 9 to 5" onClick={() => {}} />
              <SettingsRow
                label="Ring this computer"
                description="Calls also ring on your phone."
                control={<Switch defaultChecked aria-label="Ring this computer" />}
              />
              <SettingsRow
                label="Voicemail"
                description="Opens, and has a switch of its own."
                control={<Switch aria-label="Voicemail" />}
                onClick={() => {}}
              />
            </SettingsSection>
          </Page>
        </div>
      </Specimen>
      <Specimen name="Empty and loading">
        <div className="gallery-row gallery-top">
          <EmptyState
            icon={<CalendarIcon size={22} />}
            title="Nothing booked this week"
            text="Visits booked on your booking page, and the ones you add, show up here."
            action={<ActionButton>New appointment</ActionButton>}
          />
          <SkeletonList rows={4} label="Loading calls" />
        </div>
      </Specimen>
      <Specimen name="Drawer">
        <DrawerSample />
      </Specimen>
    </>
  )
}
