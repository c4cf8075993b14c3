/*
 * Connects the one `Builder` object to the panels around the form. Each component takes what its
 * panel needs from `builder` and turns the panel's callbacks into calls on it, mostly through
 * `place`, `elements` and `edit`. They hold no state of their own, so a change made in a panel
 * goes up to the builder and comes back down as new props. `RailPanel` chooses between the
 * question types, the problems and the settings by the rail's place, while `BuilderOverlays` holds
 * what isn't tied to a panel.
 */
import { useStore } from '#renderer/data/kept/createStore.ts'
import { QuestionEditor } from '#renderer/formBuilder/inspector/QuestionEditor.tsx'
import { SignupListCallout } from '#renderer/formBuilder/inspector/SignupListCallout.tsx'
import { FormSettings } from '#renderer/formBuilder/settings/FormSettings.tsx'
import { ShareDialog } from '#renderer/formBuilder/share/ShareDialog.tsx'

import { poweredPlace } from './BuilderCanvas.tsx'
import { DragGhost } from './DragGhost.tsx'
import { ErrorsPanel } from './ErrorsPanel.tsx'
import { NewerVersionDialog } from './NewerVersionDialog.tsx'
import { Palette } from './palette/Palette.tsx'
import type { FormSettingsProps } from './panelProps.ts'
import type { BuilderProblem } from './problems.ts'
import { railItem } from './rail.ts'
import type { Builder } from './useBuilder.ts'

interface PanelProps {
  builder: Builder
  onHide?: () => void
}

/**
 * `onAdd` does nothing while `dragging.isSwallowed()` is true, because the `||` then stops before
 * `elements.add`. The palette knows two views, so a failing view such as 'send_error' is passed to
 * it as 'form'.
 */
export function QuestionTypes({ builder, onHide }: PanelProps) {
  const { place, elements, dragging, doc } = builder
  // Takes just the origin of the dragged item from the drag store, and null when nothing is
  // dragged. The pointer's position in the same store is left to `DragGhost`.
  const draggingKey = useStore(dragging.current, (drag) => drag?.from ?? null)
  return (
    <Palette
      tab={place.leftTab}
      onTab={(leftTab) => place.set({ leftTab })}
      spec={doc.spec}
      selectedId={place.selectedId}
      view={place.view === 'after' ? 'after' : 'form'}
      onAdd={(item) => dragging.isSwallowed() || elements.add(item)}
      onItemDown={dragging.dragFromPalette}
      draggingKey={draggingKey}
      onSelect={(id) => {
        // A question can be picked while the view for after sending is up, so the form view is set
        // along with the selection.
        place.set({ view: 'form' })
        place.select(id)
      }}
      onMoveTo={elements.moveTo}
      onMoveStep={elements.moveStep}
      onAfter={() => place.goRail('after')}
      {...(onHide && { onHide })}
    />
  )
}

/**
 * Renders nothing when no question is selected. A caller that lays out a column for it has to test
 * `builder.selected` itself, since the JSX element is truthy even when it renders nothing.
 */
export function SelectedQuestion({ builder, onHide }: PanelProps) {
  const { doc, edit, place, elements, data, selected: el } = builder
  return (
    el && (
      <QuestionEditor
        doc={doc}
        el={el}
        onDoc={edit}
        latest={builder.document.latest}
        onBack={() => place.select(null)}
        onDuplicate={() => elements.duplicate(el.id)}
        onDelete={() => elements.remove(el.id)}
        booking={data.booking}
        practiceName={data.practice.name}
        {...(onHide && { onHide })}
      />
    )
  )
}

export function Settings({ builder, ...layout }: PanelProps & Pick<FormSettingsProps, 'sections' | 'bare'>) {
  const { row, doc, edit, data, place } = builder
  const { name, logo, color, poweredBy, loaded } = data.practice
  // Says which of the practice's `poweredBy` switches applies at this place. Until the practice
  // has loaded, `FormSettings` gets null instead, so that a value from before loading isn't shown
  // as the practice's choice.
  const where = poweredPlace(builder)
  return (
    <FormSettings
      form={row}
      doc={doc}
      onDoc={edit}
      people={data.people}
      practiceName={name}
      logoUrl={logo}
      practiceColor={color}
      poweredBy={loaded ? { place: where, on: poweredBy[where] } : null}
      otherSlugs={builder.otherSlugs}
      open={place.open}
      onToggle={place.toggle}
      tab={place.settingsTab}
      onTab={(settingsTab) => place.set({ settingsTab })}
      onServerChange={builder.refresh}
      onShareWebsite={() => builder.setShare('website')}
      onNavigate={builder.onNavigate}
      onUnpublish={() => void builder.unpublish()}
      {...layout}
    />
  )
}

/** What the rail's current place shows beside the form. */
export function RailPanel({ builder }: PanelProps) {
  const { place, problems } = builder
  const { settings } = railItem(place.rail)

  // A section wins over an id: a problem that has both goes to `place.reveal`. `ErrorsPanel` makes
  // a button only for a problem with an id or a section, so a null id isn't selected from there.
  function open({ id, section }: BuilderProblem) {
    if (section) return place.reveal(section)
    place.set({ view: 'form' })
    place.select(id)
  }

  // The order counts. 'questions' is handled first, and any other place whose rail item has no
  // `settings` ends at the errors panel, including one added to the rail later.
  if (place.rail === 'questions') return <QuestionTypes builder={builder} />
  if (!settings) return <ErrorsPanel problems={problems} onOpen={open} onAfter={() => place.goRail('after')} />
  return <Settings builder={builder} sections={settings.sections} bare />
}

export function SignupNote({ builder }: PanelProps) {
  const { doc, editSpec, data } = builder
  return <SignupListCallout spec={doc.spec} onSpec={editSpec} practiceName={data.practice.name} />
}

/** What lies over either layout. */
export function BuilderOverlays({ builder }: PanelProps) {
  // `share` both opens the dialog and picks its start: null keeps it closed, 'website' starts on
  // the website part, and another value such as 'share' opens it without that. The status
  // paragraph stays mounted when there is nothing to announce, because screen readers announce
  // changes in a live region that is already there.
  const { dragging, elements, share, setShare, row, document, publishing, publish } = builder
  return (
    <>
      <DragGhost dragging={dragging} />
      <p className="kivo-spoken" role="status">
        {elements.announcement}
      </p>
      {builder.answerNewer && <NewerVersionDialog onChoose={builder.answerNewer} />}
      {share && (
        <ShareDialog
          form={row}
          startOnWebsite={share === 'website'}
          changes={document.changes}
          publishing={publishing}
          onPublish={publish}
          onClose={() => setShare(null)}
          onChanged={() => void builder.refresh()}
          onNavigate={builder.onNavigate}
        />
      )}
    </>
  )
}
