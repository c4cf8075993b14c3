/*
 * Shows the practice's forms to admins, with tabs, a filter and dialogs for making and sharing
 * one, and a plain notice to everybody else. One load supplies the rows, and the tabs, the counts,
 * the filtered table and the shared form are all derived from it on each render. Duplicate,
 * unpublish and delete run through a single action that reports success and then reloads the list.
 * Deleting and unpublishing first wait for the user's consent.
 */
import { useState } from 'react'

import './myForms.css'
import { NeededBy } from '#renderer/data/needs/NeededBy.tsx'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import type { MyFormsListProps } from '#renderer/formBuilder/page/panelProps.ts'
import { ShareDialog } from '#renderer/formBuilder/share/ShareDialog.tsx'
import { useMayUnpublish } from '#renderer/formBuilder/useMayUnpublish.tsx'
import { filterForms } from '#renderer/formspec/edit/formSharing.ts'
import type { FormRow } from '#shared/forms/forms.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { Banner } from '#ui/Banner.tsx'
import { useConfirm } from '#ui/dialogs/useConfirm.ts'
import { errText } from '#ui/errText.ts'
import { FormIcon, LockIcon, PlusIcon } from '#ui/icons/icons.ts'
import { EmptyState } from '#ui/page/EmptyState.tsx'
import { Page } from '#ui/page/Page.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { Toolbar } from '#ui/page/Toolbar.tsx'
import { SearchField } from '#ui/SearchField.tsx'
import { LoadError } from '#ui/states/LoadError.tsx'
import { PageEmptyState } from '#ui/states/PageEmptyState.tsx'
import { TabBar } from '#ui/TabBar.tsx'
import { useToast } from '#ui/useToast.ts'

import { FormsTable } from './FormsTable.tsx'
import { NewFormDialog } from './NewFormDialog.tsx'

/**
 * The literal values double as the type of the tab state and as the filter given to filterForms.
 */
const TABS = [
  { value: 'all', label: 'All' },
  { value: 'live', label: 'Live' },
  { value: 'drafts', label: 'Drafts' },
] as const

/**
 * The split into two components keeps the hooks of the admin list, and with them the request for
 * the forms, from running for people who may not change forms.
 */
export function MyFormsList({ admin, onNavigate }: MyFormsListProps) {
  if (admin) return <AdminFormsList onNavigate={onNavigate} />
  return (
    <Page header={<Toolbar title="My forms" subtitle="Every form your practice uses." />}>
      <EmptyState
        icon={<LockIcon size={22} />}
        title="Only owners and admins"
        text="Ask the practice owner or an admin to change forms."
      />
    </Page>
  )
}

function AdminFormsList({ onNavigate }: Pick<MyFormsListProps, 'onNavigate'>) {
  const toast = useToast()
  const confirm = useConfirm()
  const mayUnpublish = useMayUnpublish()
  const load = useLoad({
    key: ['formBuilder', 'forms'],
    load: async () => (await window.kivo.forms.list()).forms,
  })
  const [tab, setTab] = useState<(typeof TABS)[number]['value']>('all')
  const [query, setQuery] = useState('')
  const [creating, setCreating] = useState(false)
  // Holds the id and not the row, so the dialog gets the fresh row after a reload. If the form is
  // gone by then, shared is undefined and the dialog disappears.
  const [sharedId, setSharedId] = useState<string | null>(null)
  // Empty while loading too, so body() has to look at load.data before it may say that there are
  // no forms.
  const forms = load.data ?? []
  const shown = filterForms(forms, tab, query)
  const shared = forms.find(({ form_id }) => form_id === sharedId)

  // The work is passed in as a function. The first two arguments aren't used by it: they serve
  // keyOf and onDone.
  const change = useAction(async (_id: string, _said: string, work: () => Promise<unknown>) => void (await work()), {
    failure: 'That didn’t work. Try again.',
    // One key per form and message, such as 'Intake Copy made' and 'Contact Copy made', so Contact
    // can be copied while Intake's copy is still being made. The messages must therefore differ
    // between kinds of change.
    keyOf: (id, said) => `${id} ${said}`,
    check: load.reload,
    // Success is reported before the reload, and the reload's promise is handed back to useAction.
    onDone(_result, _id, said) {
      toast.success(said)
      return load.reload()
    },
  })
  // The encoding keeps an id with a slash or question mark within one path segment. MyFormsPage
  // opens the builder for that part of the path.
  const open = (formId: string) => onNavigate(`/forms/my-forms/${encodeURIComponent(formId)}`)

  // Nothing is sent unless the dialog is confirmed. The name is passed to NeededBy as well, next
  // to the id.
  async function remove({ form_id, name }: FormRow) {
    const isSure = await confirm({
      title: `Delete ${name}?`,
      text: (
        <>
          Its link and any website code stop working. This can’t be undone.
          <NeededBy thing={{ kind: 'form', id: form_id, deletedName: name }} />
        </>
      ),
      confirmLabel: 'Delete form',
      danger: true,
    })
    if (isSure) change.run(form_id, 'Form deleted', () => window.kivo.forms.remove(form_id))
  }

  // Takes the whole form because mayUnpublish needs it to decide. A false answer ends it without a
  // message here.
  async function unpublish(form: FormRow) {
    const { form_id } = form
    if (await mayUnpublish(form))
      change.run(form_id, 'Unpublished. Clients can’t open it now.', () => window.kivo.forms.setEnabled(form_id, false))
  }

  // The order matters: failure, then loading, then no forms at all, then none that match. Swapping
  // the middle two would show the empty page during each first load.
  function body() {
    if (load.failed) return <LoadError what="forms" onRetry={load.reload} />
    if (!load.data) return <SkeletonList label="Loading forms" />
    if (forms.length === 0) return <PageEmptyState kind="my-forms" onAction={() => setCreating(true)} />
    // Forms exist but the tab or the filter hides them, so the advice is to change those and not
    // to make a form.
    if (shown.length === 0)
      return <EmptyState icon={<FormIcon size={22} />} title="No forms match" text="Try another word or tab." />
    return (
      <FormsTable
        forms={shown}
        onOpen={({ form_id }) => open(form_id)}
        onShare={({ form_id }) => setSharedId(form_id)}
        onDuplicate={({ form_id }) => change.run(form_id, 'Copy made', () => window.kivo.forms.duplicate(form_id))}
        onUnpublish={(form) => void unpublish(form)}
        onDelete={(form) => void remove(form)}
      />
    )
  }

  // The tab counts pass an empty query, so they don't move while the user types in the filter. The
  // new form dialog is mounted only while creating, so its name starts empty each time. Rows that
  // are already loaded stay visible under the banner when the data is stale.
  return (
    <Page
      header={
        <Toolbar
          title="My forms"
          subtitle="Every form your practice uses. Click one to edit it."
          actions={
            <ActionButton look="filled" onClick={() => setCreating(true)}>
              <PlusIcon size={16} />
              New form
            </ActionButton>
          }
        />
      }
    >
      <div className="kivo-my-forms__bar">
        <TabBar
          aria-label="Show"
          items={TABS.map((item) => ({ ...item, count: filterForms(forms, item.value, '').length }))}
          value={tab}
          onChange={setTab}
        />
        <SearchField className="kivo-my-forms__filter" label="Filter forms" value={query} onChange={setQuery} />
      </div>
      {load.stale && forms.length > 0 && (
        <Banner title="Forms couldn’t load" action="Try again" onAction={() => void load.reload()}>
          {errText(load.error, 'Forms couldn’t load. Try again.')}
        </Banner>
      )}
      {body()}
      <p className="kivo-text-quiet kivo-my-forms__foot">
        <LockIcon size={16} />
        Every form is encrypted and covered by your BAA. Only the people a form goes to can open what clients send.
      </p>
      {creating && (
        <NewFormDialog
          onClose={() => setCreating(false)}
          onCreated={open}
          onTemplates={() => onNavigate('/forms/templates')}
        />
      )}
      {shared && (
        <ShareDialog
          form={shared}
          onClose={() => setSharedId(null)}
          onChanged={() => void load.reload()}
          onNavigate={onNavigate}
        />
      )}
    </Page>
  )
}
