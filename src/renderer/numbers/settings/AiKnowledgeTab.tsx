/*
 * Reads the practice's AI knowledge, lets owners and admins edit it, and writes back what they
 * changed. The tab loads the record and hands it to an editor, which keeps the edits apart and
 * shows them laid over the stored values. Each control reports through one change function, so a
 * single save button covers the texts, the tags, the team and the questions. After a save the
 * answer is merged into the loaded record, and the edits that were sent are dropped.
 */
import './aiKnowledgeTab.css'
import { Button, ConfigProvider, Input } from 'antd'
import { useState, type ReactNode } from 'react'

import { Loaded } from '#renderer/data/reading/Loaded.tsx'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { editedSince } from '#renderer/data/saving/editedSince.ts'
import { MAYBE_SAVED } from '#renderer/data/saving/maybeSaved.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { navigateTo } from '#renderer/frame/shell/navigation.ts'
import { saveLists } from '#renderer/receptionist/saveLists.ts'
import type { PracticeKnowledge } from '#shared/practice/receptionist.ts'
import { textOf } from '#shared/values/read.ts'
import { Field, FieldPair, Fields } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'
import { BookOpenIcon, BuildingIcon, CheckIcon, ShieldIcon, type KivoIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { useToast } from '#ui/useToast.ts'

import { Clinicians } from './Clinicians.tsx'
import { knowledgeForm, type KnowledgeForm } from './knowledgeForm.ts'
import { PracticeFaqs } from './PracticeFaqs.tsx'
import { TagList } from './TagList.tsx'

/** What the website chat and every line's AI know of the practice. Nothing can be saved before it has been read. */
export function AiKnowledgeTab({ admin }: { admin: boolean }) {
  // The save below names the same key in its `check`, so the two must change together.
  const knowledge = useLoad({
    key: ['textingRegistration', 'knowledge'],
    load: () => window.kivo.aiKnowledge.get(),
  })
  // Two switches hold one rule. `componentDisabled` reaches the antd components, also those that
  // aren't native form controls, while the fieldset disables native inputs and buttons inside it.
  // Without either, some controls would stay usable for people who may not save.
  return (
    <Loaded from={knowledge} what="the AI knowledge">
      {(stored) => (
        <ConfigProvider componentDisabled={!admin}>
          <fieldset className="kivo-ai-knowledge-tab" disabled={!admin}>
            <KnowledgeEditor stored={stored} admin={admin} onSaved={knowledge.set} />
          </fieldset>
        </ConfigProvider>
      )}
    </Loaded>
  )
}

interface KnowledgeEditorProps {
  stored: PracticeKnowledge
  admin: boolean
  /**
   * Takes a function of the current record, not a finished one, so that a save is merged into
   * whatever is loaded when it ends.
   */
  onSaved: (saved: (now: PracticeKnowledge) => PracticeKnowledge) => void
}

/**
 * Holds the unsaved edits and nothing of the stored record, which stays with the tab. A newer
 * record therefore shows at once in the fields that weren't touched here.
 */
function KnowledgeEditor({ stored, admin, onSaved }: KnowledgeEditorProps) {
  const toast = useToast()
  // Only what was edited here is sent, so that a colleague's changes stay.
  const [edited, setEdited] = useState<Partial<KnowledgeForm>>({})
  // With '1 Oak St' stored and '2 Oak St' typed, the second shows. An emptied field is an edit
  // too: its key is there with an empty text, which hides the stored value. Lists are replaced as
  // a whole, not item by item.
  const form = { ...knowledgeForm(stored), ...edited }
  // Builds on the latest state, so two changes before the next render are both kept.
  const change = (changes: Partial<KnowledgeForm>) => setEdited((now) => ({ ...now, ...changes }))
  // `sent` is the set of edits at the moment of the click. Without edits no request goes out: the
  // stored record stands in for the answer, and `onDone` still runs and reports success.
  const save = useAction(
    async (sent: typeof edited) =>
      Object.keys(sent).length > 0
        ? saveLists<PracticeKnowledge>(sent, stored, {
            save: (changes) => window.kivo.aiKnowledge.update(changes),
            read: () => window.kivo.aiKnowledge.get(),
          })
        : stored,
    {
      failure: 'Failed to save',
      codes: { ...MAYBE_SAVED, FORBIDDEN: 'Only owners and admins can change what the AI knows.' },
      check: ['textingRegistration', 'knowledge'],
      onDone(saved, sent) {
        // The answer is laid over the record, so a field that it doesn't mention keeps its loaded
        // value.
        onSaved((now) => ({ ...now, ...saved }))
        // Typing goes on during a save. If `faqs` was sent and `address` typed meanwhile,
        // `address` stays an edit and goes with the next save, while `faqs` falls back to the
        // stored record just updated above.
        setEdited((now) => editedSince(now, sent))
        toast.success('AI knowledge saved')
      },
    },
  )

  // Renders a single-line field. The names are limited to fields that hold plain text, because the
  // computed key in `change` would otherwise put a text where a list belongs.
  const text = (name: 'practice_name' | 'phone' | 'website' | 'address', label: string, placeholder: string) => (
    <Field label={label}>
      {(control) => (
        <Input
          {...control}
          placeholder={placeholder}
          value={form[name]}
          onChange={({ target }) => change({ [name]: target.value })}
        />
      )}
    </Field>
  )
  // The text areas carry their own `aria-label`, since they stand in a card whose heading isn't
  // tied to them. `most` stops the typing at that many characters, 3000 for the instructions and
  // 10,000 for the context, and the counter shows how much is used.
  const long = (name: 'system_prompt' | 'custom_info', label: string, rows: number, most: number, example: string) => (
    <Input.TextArea
      aria-label={label}
      rows={rows}
      maxLength={most}
      showCount
      placeholder={example}
      value={form[name]}
      onChange={({ target }) => change({ [name]: target.value })}
    />
  )

  // Business hours come from `stored` and not from `form`, because they can't be edited here;
  // blank ones read 'Not set yet'. The save button passes the edits of the current render, and
  // people who aren't admins get a hint in its place.
  return (
    <>
      <header className="kivo-ai-knowledge-tab__head">
        <div>
          <h2>AI Knowledge Base</h2>
          <p>Shared by your website chatbot and AI phone assistant</p>
        </div>
        {admin ? (
          <Button type="primary" icon={<CheckIcon size={14} />} loading={save.busy} onClick={() => save.run(edited)}>
            Save Changes
          </Button>
        ) : (
          <Hint>Only owners and admins can change these.</Hint>
        )}
      </header>

      <div className="kivo-ai-knowledge-tab__columns">
        <Group icon={BuildingIcon} title="Practice Identity" sub="How the AI describes your practice">
          <div className="kivo-card">
            <Fields>
              {text('practice_name', 'Practice name', 'Willow Counseling')}
              <FieldPair>
                {text('phone', 'Phone', '(555) 123-4567')}
                {text('website', 'Website', 'www.example.com')}
              </FieldPair>
              {text('address', 'Address', '123 Main St, Suite 200, City, ST 12345')}
              <div>
                <strong>Business hours</strong>
                <p>{textOf(stored.hours).trim() || 'Not set yet'}</p>
                {admin && (
                  <small>
                    Each line has its own hours, in <LinkButton onClick={() => navigateTo('/lines')}>Lines</LinkButton>{' '}
                    › AI Assistant › Knowledge
                  </small>
                )}
              </div>
            </Fields>
          </div>
          <div className="kivo-ai-knowledge-tab__pair">
            <TagList
              title="Services offered"
              placeholder="e.g., CBT, DBT"
              items={form.services}
              onChange={(services) => change({ services })}
            />
            <TagList
              title="Insurance accepted"
              placeholder="e.g., Blue Cross, Aetna"
              items={form.insurance_accepted}
              onChange={(insurance_accepted) => change({ insurance_accepted })}
            />
          </div>
          <Card title="Team members" sub="Help the AI know who's on the team and what they specialize in">
            <Clinicians list={form.therapist_bios} onChange={(therapist_bios) => change({ therapist_bios })} />
          </Card>
        </Group>

        <Group icon={BookOpenIcon} title="AI Configuration" sub="Behavior, safety, and post-call actions">
          <Card title="Custom instructions" sub="Applied to both chatbot and phone AI">
            {long(
              'system_prompt',
              'Custom instructions',
              4,
              3000,
              "e.g., Always greet callers warmly. Direct emergency calls to 911. Don't schedule on weekends.",
            )}
          </Card>
          <PracticeFaqs list={form.faqs} onChange={(faqs) => change({ faqs })} />
        </Group>
      </div>

      <Card title="Additional context" sub="Extra information the AI can reference when answering questions">
        {long(
          'custom_info',
          'Additional context',
          20,
          10_000,
          'e.g., We offer a free 15-minute consultation. Parking is available behind the building. We are wheelchair accessible.',
        )}
      </Card>
      <p className="kivo-text-quiet kivo-ai-knowledge-tab__note">
        <ShieldIcon size={16} />
        AI knowledge is used to answer questions only — never to diagnose, treat, or access records. The phone AI always
        says it is an AI and gives callers the 988 Suicide &amp; Crisis Lifeline number if they mention a crisis.
      </p>
    </>
  )
}

interface TitledProps {
  title: string
  sub: string
  children: ReactNode
}

/**
 * `icon` is renamed because JSX takes a lower-case tag for an HTML element. The label turns the
 * section into a named region for screen readers.
 */
const Group = ({ icon: Icon, title, sub, children }: TitledProps & { icon: KivoIcon }) => (
  <section className="kivo-ai-knowledge-tab__group" aria-label={title}>
    <div className="kivo-ai-knowledge-tab__title">
      <Icon size={20} />
      <div>
        <h3>{title}</h3>
        <p>{sub}</p>
      </div>
    </div>
    {children}
  </section>
)

/**
 * The title is only a visible heading, so controls placed inside need a label of their own.
 */
const Card = ({ title, sub, children }: TitledProps) => (
  <div className="kivo-card kivo-ai-knowledge-tab__card">
    <h4 className="kivo-text-heading">{title}</h4>
    <p className="kivo-text-quiet">{sub}</p>
    {children}
  </div>
)
