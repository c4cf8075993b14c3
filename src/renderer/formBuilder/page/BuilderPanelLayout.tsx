/*
 * Lays the builder out in three columns: question types, the form as clients see it, and the
 * settings of the form or the selected question. The builder object carries the document, the
 * place the user is at and the actions, and the parts here read from it or call it. Which side
 * panels are open lives in a separate store. The undo and publish props are passed in by the
 * caller and go on to the header's buttons untouched.
 */
import { useStore } from '#renderer/data/kept/createStore.ts'

import './builder.css'
import { ActionButton } from '#ui/ActionButton.tsx'
import { cx } from '#ui/cx.ts'
import { CheckIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SegmentedControl } from '#ui/SegmentedControl.tsx'
import { StatusTag } from '#ui/StatusTag.tsx'

import { ClientForm } from './BuilderCanvas.tsx'
import {
  BackLink,
  DEVICES,
  PublishButton,
  ShareButton,
  UndoButtons,
  type PublishButtonProps,
  type UndoButtonsProps,
} from './BuilderControls.tsx'
import { BuilderOverlays, QuestionTypes, SelectedQuestion, Settings, SignupNote } from './BuilderPanels.tsx'
import { sidePanels } from './palette/sidePanels.ts'
import type { BuilderView } from './rail.ts'
import { statusLine } from './statusLine.ts'
import type { Builder } from './useBuilder.ts'

/**
 * These are values of place.view, but showView treats 'after' and 'send_error' specially, so a new
 * entry may need a case there.
 */
const VIEWS = [
  { value: 'form', label: 'Form' },
  { value: 'after', label: 'After sending' },
  { value: 'errors', label: 'Errors' },
  { value: 'send_error', label: 'Send error' },
] as const

/**
 * title is passed separately from the builder because the heading can differ from doc.name, which
 * appears in the tooltip.
 */
interface BuilderPanelLayoutProps extends UndoButtonsProps, PublishButtonProps {
  builder: Builder
  title: string
}

/** The older layout: the question types, the form as clients see it, and the settings, side by side. */
export function BuilderPanelLayout({ builder, title, ...header }: BuilderPanelLayoutProps) {
  const { doc, document, place, row } = builder
  // Read from a store and not from local state, so the choice outlives this component and follows
  // changes made elsewhere.
  const panels = useStore(sidePanels)
  // Condenses live state, unsaved changes and saving into one line. It sits in an element with
  // role status, so screen readers announce it when it changes.
  const { text } = statusLine({ live: row.is_enabled, changes: document.changes, save: document.save })
  // Copies the current value first, so hiding one side leaves the other as it was.
  const show = (side: 'left' | 'right', shown: boolean) => sidePanels.set((now) => ({ ...now, [side]: shown }))

  // Clicks on the view switch come through here, because some views also affect the rail or the
  // selection.
  function showView(view: BuilderView) {
    // This view is reached through its rail, so goRail takes over and place.set isn't called here.
    if (view === 'after') return place.goRail('after')
    // The selection is cleared first, which makes the right panel show the form's settings in
    // place of a single question's.
    if (view === 'send_error') place.select(null)
    place.set({ view })
  }

  // The header props are spread into both the undo buttons and the publish button, and each picks
  // out its own. A hidden panel leaves a Show button in its place, so it can be brought back. The
  // tick appears only when saving is idle, and Try again only after a save has failed.
  return (
    <div className="kivo-builder">
      <header className="kivo-builder__header">
        <BackLink onBack={builder.goBack} />
        <div className="kivo-builder__identity">
          <h1 title={`In Kivo: ${doc.name}`}>{title}</h1>
          <p role="status">
            <StatusTag tone={row.is_enabled ? 'tint' : 'neutral'}>{row.is_enabled ? 'Live' : 'Draft'}</StatusTag>
            {document.save === 'idle' && <CheckIcon size={14} />}
            {text}
            {document.save === 'failed' && <LinkButton onClick={document.retrySave}>Try again</LinkButton>}
          </p>
        </div>
        <div className="kivo-builder__actions">
          <UndoButtons {...header} />
          <ActionButton onClick={builder.preview}>Preview</ActionButton>
          <ShareButton onShare={() => builder.setShare('share')} />
          <PublishButton {...header} />
        </div>
      </header>
      <div className={cx('kivo-builder__columns', panels.right && 'kivo-builder__columns--inspector')}>
        {panels.left ? (
          <aside className="kivo-builder__panel" aria-label="Questions">
            <QuestionTypes builder={builder} onHide={() => show('left', false)} />
          </aside>
        ) : (
          <LinkButton className="kivo-builder__show" onClick={() => show('left', true)}>
            Show questions
          </LinkButton>
        )}
        <section className="kivo-builder__form" aria-label="Form">
          <div className="kivo-builder__view-bar">
            <SegmentedControl aria-label="Show" options={VIEWS} value={place.view} onChange={showView} />
            <SegmentedControl
              aria-label="Width"
              options={DEVICES}
              value={place.device}
              onChange={(device) => place.set({ device })}
            />
          </div>
          <SignupNote builder={builder} />
          <ClientForm builder={builder} />
        </section>
        {panels.right ? (
          <aside className="kivo-builder__inspector" aria-label="Settings">
            {builder.selected ? (
              <SelectedQuestion builder={builder} onHide={() => show('right', false)} />
            ) : (
              <Settings builder={builder} onHide={() => show('right', false)} />
            )}
          </aside>
        ) : (
          <LinkButton className="kivo-builder__show" onClick={() => show('right', true)}>
            Show settings
          </LinkButton>
        )}
      </div>
      <BuilderOverlays builder={builder} />
    </div>
  )
}
