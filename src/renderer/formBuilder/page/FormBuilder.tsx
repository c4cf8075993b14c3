/*
 * Opens a form for editing and shows the builder in one of two layouts. `FormBuilder` lets only
 * admins through, `OpeningForm` loads the form and deals with waiting and failure, and `OpenForm`
 * runs `useBuilder` once there is something to edit. The list of forms is shared through one cache
 * key: `openForm` fills it, and `OpeningForm` takes the current row from it, so a refresh reaches
 * the builder without opening the form anew.
 */
import { useState } from 'react'

import './builder.css'
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { setQuery } from '#renderer/data/reading/queryClient.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { errText } from '#ui/errText.ts'
import { FormIcon } from '#ui/icons/icons.ts'
import { EmptyState } from '#ui/page/EmptyState.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'

import { ClientForm, PaperForm } from './BuilderCanvas.tsx'
import { BuilderPanelLayout } from './BuilderPanelLayout.tsx'
import { BuilderOverlays, RailPanel, SelectedQuestion, SignupNote } from './BuilderPanels.tsx'
import { BuilderSpineView } from './BuilderSpineView.tsx'
import { ErrorsSwitch } from './ErrorsPanel.tsx'
import { GONE, openedForm, type OpenedForm } from './openForm.ts'
import { statusLine } from './statusLine.ts'
import { useBuilder, type BuilderOptions } from './useBuilder.ts'

/**
 * Read once when the module loads; the `spine` prop overrides it.
 */
const FORM_BUILDER_SPINE_ENABLED = kivoConfig.formBuilderSpine

/** The practice's forms, as the page "My forms" lists them. */
const FORMS_KEY = ['formBuilder', 'forms'] as const
const readForms = async () => (await window.kivo.forms.list()).forms

/**
 * Fails with `GONE` if the list doesn't have the form, before its config or draft is read.
 */
async function openForm(formId: string): Promise<OpenedForm> {
  const forms = await readForms()
  // Puts the list in the cache that `OpeningForm` reads next, so that it needn't be fetched a
  // second time.
  setQuery(FORMS_KEY, forms)
  const row = forms.find(({ form_id }) => form_id === formId)
  if (!row) throw new Error(GONE)
  const { getConfig, getDraft, clearDraft } = window.kivo.forms
  const [config, draft] = await Promise.all([getConfig(formId), getDraft(formId)])
  const opened = openedForm(row, config, draft)
  // A draft that isn't what the editing starts from has no more use and is removed. If that fails,
  // the error is reported and the form opens all the same.
  if (draft && opened.start === opened.published) await clearDraft(formId).catch(reportError)
  return opened
}

interface FormBuilderProps {
  formId: string
  onNavigate: (path: string) => void
  /** Of the practice. */
  admin: boolean
  spine?: boolean
}

export function FormBuilder({ admin, spine = FORM_BUILDER_SPINE_ENABLED, ...props }: FormBuilderProps) {
  // The key gives each form a fresh `OpeningForm`, so nothing carries over from the one before.
  // For others than admins it isn't mounted, and no form is read.
  if (admin) return <OpeningForm key={props.formId} {...props} spine={spine} />
  return (
    <EmptyState
      icon={<FormIcon size={22} />}
      title="Only owners and admins"
      text="Ask the practice owner or an admin to change forms."
    />
  )
}

function OpeningForm({ formId, onNavigate, spine }: Omit<FormBuilderProps, 'admin'> & { spine: boolean }) {
  // Each opening reads the form anew, and then edits a copy of its own.
  const [opening] = useState(() => crypto.randomUUID())
  // The random id is made once for each mount and is part of the key. Rendering again keeps the
  // same opening, while coming back later loads a new one.
  const {
    data: opened,
    error,
    reload,
  } = useLoad({
    key: ['formBuilder', 'opening', opening, formId],
    load: () => openForm(formId),
    compare: false,
  })
  // Waits for `openForm`, which has filled this key by then. The endless freshness leaves
  // rereading to `reload`, which the builder gets as `refresh`.
  const forms = useLoad({ key: FORMS_KEY, load: readForms, enabled: opened !== undefined, freshMs: Infinity })
  const row = forms.data?.find(({ form_id }) => form_id === formId)
  // An error in opening comes first. A form that drops out of the list on a later refresh ends at
  // `GONE` too, and that text gets no "Try again", as another try wouldn't bring the form back.
  const missing = error
    ? errText(error, 'This form couldn’t load. Try again.')
    : forms.data && opened && !row
      ? GONE
      : null

  if (missing) {
    return (
      <EmptyState
        icon={<FormIcon size={22} />}
        title="Can’t open this form"
        text={missing}
        action={
          <div className="kivo-builder__actions">
            <ActionButton onClick={() => onNavigate('/forms/my-forms')}>Back to My forms</ActionButton>
            {missing !== GONE && <ActionButton onClick={() => void reload()}>Try again</ActionButton>}
          </div>
        }
      />
    )
  }
  if (!opened || !row) {
    return (
      <div className="kivo-builder__waiting">
        <SkeletonList rows={6} label="Opening the form" />
      </div>
    )
  }
  // An empty array drops an entry and a string keeps it, so this filters and maps at once. With
  // the slugs "a" for this form, "b" and null for two others, the result is ["b"].
  const otherSlugs = (forms.data ?? []).flatMap(({ form_id, form_slug }) =>
    form_id !== formId && form_slug ? form_slug : [],
  )
  return <OpenForm {...{ opened, row, otherSlugs, onNavigate, spine }} refresh={forms.reload} />
}

function OpenForm({ spine, ...options }: BuilderOptions & { spine: boolean }) {
  const builder = useBuilder(options)
  const { doc, document, place, row, problems, publishing } = builder
  const title = doc.title || doc.name || 'Untitled form'
  // Shared by both layouts. A live form can be published only when something changed; one that
  // isn't live can be published with 0 changes, since that is what puts it online.
  const header = {
    canUndo: document.canUndo,
    canRedo: document.canRedo,
    onUndo: document.undo,
    onRedo: document.redo,
    publish: {
      label: publishing ? 'Publishing…' : row.is_enabled ? 'Publish changes' : 'Publish',
      disabled: publishing || (row.is_enabled && document.changes === 0),
    },
    onPublish: () => void builder.publish(),
  }
  if (!spine) return <BuilderPanelLayout builder={builder} title={title} {...header} />

  // Decides three things together: the note above the form, the inspector, and whether the form
  // can be edited in place. At other places the client's form is shown even while `mode` is still
  // 'edit'. In the errors switch, `errorsView` keeps the choice and `view` applies it to the form.
  const onQuestions = place.rail === 'questions'
  return (
    <BuilderSpineView
      {...header}
      title={title}
      live={row.is_enabled}
      status={statusLine({ live: row.is_enabled, changes: document.changes, save: document.save })}
      onRetrySave={document.save === 'failed' ? document.retrySave : null}
      onBack={builder.goBack}
      rail={place.rail}
      onRail={place.goRail}
      mode={place.mode}
      onMode={(mode) => place.set({ mode, view: 'form' })}
      device={place.device}
      onDevice={(device) => place.set({ device })}
      onOpenInBrowser={builder.preview}
      onShare={() => builder.setShare('share')}
      panel={<RailPanel builder={builder} />}
      reveals={place.reveals}
      problems={problems.length}
      canvasTop={
        place.rail === 'errors' ? (
          <ErrorsSwitch value={place.errorsView} onChange={(view) => place.set({ errorsView: view, view })} />
        ) : (
          onQuestions && <SignupNote builder={builder} />
        )
      }
      canvas={onQuestions && place.mode === 'edit' ? <PaperForm builder={builder} /> : <ClientForm builder={builder} />}
      inspector={onQuestions && builder.selected && <SelectedQuestion builder={builder} />}
    >
      <BuilderOverlays builder={builder} />
    </BuilderSpineView>
  )
}
