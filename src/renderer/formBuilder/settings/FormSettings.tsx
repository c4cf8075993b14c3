/*
 * Lays out a form's settings as sections, each with a summary line and a function that draws its
 * fields. The full list is built from the props on each render and then cut down to the sections
 * the caller asked for, or to those of the current tab. Some sections edit the document through
 * onDoc, while others work on the form row and report back through onServerChange.
 */
import './formSettings.css'
import type { ReactNode } from 'react'

import { Loaded } from '#renderer/data/reading/Loaded.tsx'
import { HideSettings } from '#renderer/formBuilder/HideSettings.tsx'
import type { FormSettingsProps } from '#renderer/formBuilder/page/panelProps.ts'
import { TAB_OF, type SettingsSection } from '#renderer/formBuilder/page/rail.ts'
import type { FormSpec } from '#shared/formspec/formSpec.ts'
import {
  CheckCircleIcon,
  GlobeIcon,
  LinkIcon,
  PaletteIcon,
  PencilIcon,
  TeamIcon,
  WorkflowIcon,
  type KivoIcon,
} from '#ui/icons/icons.ts'
import { PanelGroup } from '#ui/panel/PanelGroup.tsx'
import { TabBar } from '#ui/TabBar.tsx'

import { AfterFields } from './AfterFields.tsx'
import { AutomationFields } from './AutomationFields.tsx'
import { recipientsOf, recipientsSummary } from './formSettings.ts'
import { GoesToFields } from './GoesToFields.tsx'
import { LinkFields } from './LinkFields.tsx'
import { LookSettings, lookSettingsSummary } from './LookSettings.tsx'
import { NameFields } from './NameFields.tsx'
import { WhereFields, whereSummary } from './WhereFields.tsx'

/**
 * Without "as const" the values would widen to string and no longer tell the tabs apart by type.
 */
const TABS = [
  { value: 'form', label: 'Form' },
  { value: 'look', label: 'Look' },
  { value: 'sharing', label: 'Sharing' },
] as const

/**
 * The summary is worked out for every section, but fields is a function and is called only for the
 * sections that are shown.
 */
interface Section {
  id: SettingsSection
  title: string
  Icon: KivoIcon
  summary: string
  fields: () => ReactNode
}

function sectionsOf(props: FormSettingsProps): Section[] {
  const { form, doc, onDoc, people, onServerChange, onNavigate } = props
  // Swaps the spec and keeps the rest of the document. It starts from the doc of this render, so
  // several changes made at one go belong in a single call.
  const onSpec = (spec: FormSpec) => onDoc({ ...doc, spec })
  // Until the people have loaded, the summary is worked out with an empty list; the fields
  // themselves wait inside Loaded.
  const known = people.data ?? []
  // Sections appear in this order, since filtering keeps it. The key on GoesToFields gives each
  // form an instance of its own, so that what was being edited for one form isn't carried over to
  // the next.
  return [
    {
      id: 'goes',
      title: 'Who it goes to',
      Icon: TeamIcon,
      summary: recipientsSummary(recipientsOf(form, known), known, form),
      // Saving without the team's addresses would drop their alerts.
      fields: () => (
        <Loaded from={people} what="people">
          {(team) => <GoesToFields key={form.form_id} form={form} people={team} onServerChange={onServerChange} />}
        </Loaded>
      ),
    },
    {
      id: 'name',
      title: 'Name and intro',
      Icon: PencilIcon,
      summary: doc.name,
      fields: () => <NameFields form={form} doc={doc} onDoc={onDoc} onServerChange={onServerChange} />,
    },
    {
      id: 'after',
      title: 'After sending',
      Icon: CheckCircleIcon,
      summary: doc.spec.states.success.title,
      fields: () => <AfterFields spec={doc.spec} onSpec={onSpec} />,
    },
    {
      id: 'automations',
      title: 'Automations',
      Icon: WorkflowIcon,
      summary: form.new_client_inquiry ? 'New client inquiry' : '',
      fields: () => <AutomationFields form={form} onServerChange={onServerChange} onNavigate={onNavigate} />,
    },
    {
      id: 'look',
      title: 'Look',
      Icon: PaletteIcon,
      summary: lookSettingsSummary(doc.theme),
      fields: () => <LookSettings {...props} />,
    },
    {
      id: 'link',
      title: 'Link',
      Icon: LinkIcon,
      summary: form.form_slug ?? '',
      fields: () => <LinkFields form={form} otherSlugs={props.otherSlugs} onServerChange={onServerChange} />,
    },
    {
      id: 'where',
      title: 'Where it’s shared',
      Icon: GlobeIcon,
      summary: whereSummary(form),
      fields: () => <WhereFields {...props} />,
    },
  ]
}

/** The form's settings: all of them on three tabs, or some beside a rail that has already named them. */
export function FormSettings(props: FormSettingsProps) {
  // With bare, the tab bar and the hide button are left out. A single section then stands without
  // its group, while two or more keep their groups, because each still needs a title and something
  // to open it with.
  const { open, onToggle, tab, onTab, onHide, sections, bare = false } = props
  // A given list of sections wins over the tab, because includes answers false and not undefined.
  // With sections ['link'], the look section stays hidden even on the 'look' tab, and an empty
  // list shows nothing. The tab counts only when sections is missing.
  const shown = sectionsOf(props).filter(({ id }) => sections?.includes(id) ?? TAB_OF[id] === tab)
  return (
    <div className="kivo-form-settings kivo-panel">
      {!bare && (
        <div className="kivo-form-settings__person">
          <TabBar aria-label="Settings" items={TABS} value={tab} onChange={onTab} />
          <HideSettings onHide={onHide} />
        </div>
      )}
      {bare && shown.length === 1
        ? shown.map(({ fields }) => fields())
        : shown.map(({ id, title, Icon, summary, fields }) => (
            <PanelGroup
              key={id}
              icon={<Icon size={16} />}
              title={title}
              summary={summary}
              open={open.includes(id)}
              onToggle={() => onToggle(id)}
            >
              {fields()}
            </PanelGroup>
          ))}
    </div>
  )
}
