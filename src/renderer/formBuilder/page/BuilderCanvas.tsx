/*
 * Connects the builder's state to the two ways of drawing a form: a sheet that is written on
 * directly and the view that clients get. Both share the same tools for selecting, moving,
 * copying, deleting and dragging elements. Edits made on the sheet go back through editSpec or
 * edit, each built on the latest document, and the new document then comes back in as doc.
 */
import { useStore } from '#renderer/data/kept/createStore.ts'
import { Canvas } from '#renderer/formBuilder/canvas/Canvas.tsx'
import type { ElementActions } from '#renderer/formBuilder/canvas/canvasProps.ts'
import { PaperCanvas } from '#renderer/formBuilder/paper/PaperCanvas.tsx'
import { addOption, renameOption } from '#renderer/formspec/edit/elementEdits.ts'
import { updateElement } from '#renderer/formspec/edit/elements.ts'
import { submitButtonLabel } from '#shared/formspec/subscribe.ts'

import type { Builder } from './useBuilder.ts'

/**
 * Named as a hook because it calls useStore, which redraws the canvas while a drag changes. Call
 * it unconditionally in a component.
 */
const useElementTools = ({ elements, dragging, place }: Builder): ElementActions => ({
  onSelect: place.select,
  onMove: elements.moveStep,
  canMove: elements.canMove,
  onDuplicate: elements.duplicate,
  onDelete: elements.remove,
  // An item picked from an element's own menu lands right below that element.
  onAddAfter: (item, id) => elements.add(item, id, 'after'),
  onGripDown: dragging.dragFromCanvas,
  drag: useStore(dragging.current),
  hitRef: dragging.hitRef,
  onTarget: dragging.onTarget,
})

/** The form as a sheet to write on. */
export function PaperForm({ builder }: { builder: Builder }) {
  const { doc, document, data, place, editSpec } = builder
  // Starts from document.latest() at the time of the call, not from the doc of this render, so two
  // edits in quick succession don't undo each other.
  const patch = (id: string, change: Parameters<typeof updateElement>[2]) =>
    editSpec(updateElement(document.latest().spec, id, change))
  // The form's title and intro sit on the document and go through edit; everything about an
  // element goes through editSpec. Cleared help text is stored as undefined, not as an empty
  // string.
  return (
    <PaperCanvas
      {...useElementTools(builder)}
      spec={doc.spec}
      title={doc.title}
      intro={doc.intro}
      practiceName={data.practice.name}
      logoUrl={data.practice.logo}
      submitLabel={submitButtonLabel(doc.spec)}
      selectedId={place.selectedId}
      onTitle={(title) => builder.edit({ ...document.latest(), title })}
      onIntro={(intro) => builder.edit({ ...document.latest(), intro })}
      onLabel={(id, label) => patch(id, { label })}
      onHelp={(id, text) => patch(id, { helper_text: text || undefined })}
      onText={(id, text) => patch(id, { text })}
      onSectionTitle={(id, title) => patch(id, { title })}
      onRequired={(id, required) => patch(id, { required })}
      onOptionRename={(id, index, label) => editSpec(renameOption(document.latest().spec, id, index, label))}
      onOptionAdd={(id) => editSpec(addOption(document.latest().spec, id))}
      problemOf={builder.problemOf}
    />
  )
}

/** The form as clients see it. */
export function ClientForm({ builder }: { builder: Builder }) {
  const { doc, data, place, row } = builder
  const { name, logo, color, poweredBy } = data.practice
  // Name, logo and colour come from the practice, while the form's row decides whether the
  // branding shows. The Kivo mark has separate settings for forms and booking pages, which
  // poweredPlace chooses between. Focusing a field selects its question only while the questions
  // rail is open.
  return (
    <Canvas
      {...useElementTools(builder)}
      spec={doc.spec}
      theme={doc.theme}
      title={doc.title}
      intro={doc.intro}
      look={{
        practiceName: name,
        logoUrl: logo,
        brand: color,
        showBranding: row.show_practice_branding,
        showKivo: poweredBy[poweredPlace(builder)],
      }}
      calendars={data.booking.calendars}
      view={place.view}
      device={place.device}
      selectedId={place.selectedId}
      headerSelected={false}
      selectOnFocus={place.rail === 'questions'}
      onSelectHeader={() => {
        // The header is no element, so the selection is cleared before the setting for the name is
        // revealed.
        place.select(null)
        place.reveal('name')
      }}
      onMoveKey={builder.elements.moveStep}
    />
  )
}

/** A form with a booking step counts as a booking page. */
export const poweredPlace = ({ doc }: Builder) =>
  doc.spec.elements.some(({ type }) => type === 'scheduling') ? 'booking' : 'forms'
