/*
 * Lists the form automations with their state, and lets admins switch, create and delete them. The
 * loaded list is the shared state: a finished switch or deletion is written straight into it
 * instead of reading it again. Both kinds of request go through `inFlow`, so those for one
 * automation run in turn. While a switch is being saved, its row shows the wanted position and
 * works out its status from that.
 */
import { useState } from 'react'

import './automationsList.css'
import { AUTOMATION_FAILURE } from '#renderer/automations/automationFailure.ts'
import { inFlow, LIST_KEY } from '#renderer/automations/flowRequests.ts'
import { stepView } from '#renderer/automations/stepTypes.ts'
import { useFlowSending } from '#renderer/automations/useFlowSending.ts'
import { useFormNames } from '#renderer/automations/useFormNames.ts'
import { Loaded } from '#renderer/data/reading/Loaded.tsx'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import type { ShellProps } from '#renderer/frame/shell/feature.ts'
import { AUTOMATIONS_PATH } from '#renderer/frame/shell/navigation.ts'
import type { Sending } from '#renderer/practice/reminders/sending.ts'
import type { AutomationSummary } from '#shared/automations/automation.ts'
import { plural } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { BusySwitch } from '#ui/BusySwitch.tsx'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { AlertCircleIcon, ArrowRightIcon, PlusIcon, WorkflowIcon } from '#ui/icons/icons.ts'
import { Page } from '#ui/page/Page.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { Table, TableName } from '#ui/page/Table.tsx'
import { Toolbar } from '#ui/page/Toolbar.tsx'
import { RowMenu } from '#ui/RowMenu.tsx'
import { PageEmptyState } from '#ui/states/PageEmptyState.tsx'

import { OnItsOwn } from './OnItsOwn.tsx'

interface ListStatus {
  text: string
  tone: 'muted' | 'urgent'
}

/**
 * The order decides what a row says. Off comes first, so an automation that is off doesn't alarm
 * about a missing part. Something missing beats a failed last run, since it holds the automation
 * back now. Null runs mean the count is unknown and leave the plain word, whereas 0 is a known
 * count and says so.
 */
function listStatus({ last_run_status, runs_7d: runs }: AutomationSummary, { word, missing }: Sending): ListStatus {
  if (word === 'Off') return { text: word, tone: 'muted' }
  if (missing) return { text: missing.text, tone: 'urgent' }
  if (last_run_status === 'failed') return { text: 'Last run failed', tone: 'urgent' }
  if (runs === null) return { text: word, tone: 'muted' }
  if (runs === 0) return { text: 'No runs this week', tone: 'muted' }
  return { text: runs === 1 ? 'Ran once this week' : `Ran ${plural(runs, 'time')} this week`, tone: 'muted' }
}

type AutomationsListProps = Pick<ShellProps, 'admin' | 'onNavigate'>

export function AutomationsList({ admin, onNavigate }: AutomationsListProps) {
  const list = useLoad({ key: LIST_KEY, load: () => window.kivo.formsAutomations.list() })
  const [deleting, setDeleting] = useState<AutomationSummary | null>(null)
  // Undefined for people who aren't admins, which takes the button out of the toolbar and the
  // action out of the empty state.
  const create = admin ? () => onNavigate(`${AUTOMATIONS_PATH}/new`) : undefined
  // True while loading as well, so the button doesn't jump in later. Once the list is known to be
  // empty, the toolbar drops it and the empty state offers the action instead.
  const hasRows = list.loading || !!list.data?.length

  return (
    <Page
      header={
        <Toolbar
          title="Automations"
          subtitle="What happens by itself when a form comes in."
          actions={
            create &&
            hasRows && (
              <ActionButton look="filled" onClick={create}>
                <PlusIcon size={16} />
                New automation
              </ActionButton>
            )
          }
        />
      }
    >
      <OnItsOwn admin={admin} onNavigate={onNavigate} />
      <Loaded
        from={list}
        what="automations"
        placeholder={
          <div className="kivo-card">
            <SkeletonList rows={4} label="Loading automations" />
          </div>
        }
      >
        {(rows) =>
          rows.length === 0 ? (
            <PageEmptyState kind="automations" onAction={create} />
          ) : (
            <AutomationsTable rows={rows} list={list} admin={admin} onNavigate={onNavigate} onDelete={setDeleting} />
          )
        }
      </Loaded>
      {deleting && (
        <DeleteDialog
          automation={deleting}
          onClose={() => setDeleting(null)}
          onDeleted={() => {
            // Matches by id on the rows as they are now, so changes made while the dialog was open
            // are kept.
            list.set((rows) => rows.filter(({ flow_id }) => flow_id !== deleting.flow_id))
            setDeleting(null)
          }}
          onFailed={list.reload}
        />
      )}
    </Page>
  )
}

interface AutomationsTableProps extends AutomationsListProps {
  rows: readonly AutomationSummary[]
  list: ReturnType<typeof useLoad<AutomationSummary[]>>
  onDelete: (row: AutomationSummary) => void
}

function AutomationsTable({ rows, list, admin, onNavigate, onDelete }: AutomationsTableProps) {
  const { triggerFormLabel } = useFormNames()
  const sendingOf = useFlowSending()
  // The position last asked for, by automation id. Entries aren't removed, so they count just
  // while their row is busy.
  const [wanted, setWanted] = useState<Readonly<Record<string, boolean>>>({})
  const toggle = useAction(
    async ({ flow_id }: AutomationSummary, enabled: boolean) => {
      // Set before the request, so the switch moves at the click rather than after the answer.
      setWanted((all) => ({ ...all, [flow_id]: enabled }))
      // Waits for earlier requests about this automation, and rejects without sending if the
      // session has changed by its turn.
      await inFlow(flow_id, () => window.kivo.formsAutomations.setEnabled(flow_id, enabled))
    },
    {
      ...AUTOMATION_FAILURE,
      check: list.reload,
      // Busy is tracked by automation, so saving one row leaves the other switches usable.
      keyOf: ({ flow_id }) => flow_id,
      onDone: (_done, { flow_id }, enabled) =>
        list.set((all) => all.map((row) => (row.flow_id === flow_id ? { ...row, enabled } : row))),
    },
  )

  return (
    <>
      <Table
        className="kivo-automations-list"
        label="Automations"
        columns={['Automation', 'When', 'Then', { spoken: 'On or off' }, { spoken: 'More' }]}
      >
        {rows.map((row) => {
          const { flow_id: id, name } = row
          const saving = toggle.isBusy(id)
          // Say a row is off and gets switched on: while saving it shows on from `wanted`. If that
          // succeeds, `onDone` has written on into the row; if it fails, the row still says off
          // and the switch goes back.
          const enabled = saving ? (wanted[id] ?? row.enabled) : row.enabled
          // The shown position replaces the stored one, so the status text and the switch agree
          // during a save.
          const sending = sendingOf({ ...row, enabled })
          const status = listStatus(row, sending)
          // The id becomes part of a path, so it is encoded: a slash in it would otherwise split
          // it in two.
          const open = () => onNavigate(`${AUTOMATIONS_PATH}/${encodeURIComponent(id)}`)
          return (
            <tr key={id} data-off={!enabled}>
              <td>
                <span className="kivo-automations-list__name">
                  <WorkflowIcon size={18} />
                  <span>
                    <TableName onClick={open}>{name}</TableName>
                    <small data-tone={status.tone}>
                      {status.tone === 'urgent' && <AlertCircleIcon size={14} />}
                      {status.text}
                    </small>
                  </span>
                </span>
              </td>
              <td>{triggerFormLabel(row.trigger_form_id)}</td>
              <td>
                <StepChips types={row.step_types} />
              </td>
              <td>
                {admin ? (
                  <BusySwitch
                    size="small"
                    checked={enabled}
                    loading={saving}
                    aria-label={`${name}: ${enabled ? 'on' : 'off'}`}
                    onChange={(on) => toggle.run(row, on)}
                  />
                ) : (
                  sending.word
                )}
              </td>
              <td>
                <RowMenu
                  label={`More for ${name}`}
                  items={[
                    { label: admin ? 'Edit' : 'View', onSelect: open },
                    admin && 'divider',
                    admin && { label: 'Delete', danger: true, onSelect: () => onDelete(row) },
                  ]}
                />
              </td>
            </tr>
          )
        })}
      </Table>
      <p className="kivo-text-quiet">
        Automations only ever send a name, email and phone number. Answers stay sealed in Kivo.
      </p>
    </>
  )
}

/**
 * Shows the steps in the order they run, with an arrow before each but the first. The place is
 * part of the key because a type can occur twice: two steps of type `email` get `0 email` and `1
 * email`.
 */
const StepChips = ({ types }: { types: readonly string[] }) => (
  <ol className="kivo-automations-list__steps">
    {types.map((type, place) => {
      const { label, icon: Icon } = stepView(type)
      return (
        <li key={`${place} ${type}`}>
          {place > 0 && <ArrowRightIcon size={12} />}
          <span>
            <Icon size={14} />
            {label}
          </span>
        </li>
      )
    })}
  </ol>
)

interface DeleteDialogProps {
  automation: AutomationSummary
  onClose: () => void
  onDeleted: () => void
  /** A service that can't delete has turned it off. */
  onFailed: () => unknown
}

/**
 * Asks before deleting and stays open with the error if that fails. `onDeleted` takes the row out
 * of the list and closes the dialog.
 */
function DeleteDialog({ automation: { flow_id, name }, onClose, onDeleted, onFailed }: DeleteDialogProps) {
  const remove = useAction(
    async () => {
      try {
        await inFlow(flow_id, () => window.kivo.formsAutomations.remove(flow_id))
      } catch (error) {
        // The list is read again because a failed deletion may still have changed the row. It
        // isn't awaited, so the error shows without waiting for the reload.
        void onFailed()
        // Thrown on so that `useAction` sees the failure; swallowed here, it would count as done
        // and the row would vanish.
        throw error
      }
    },
    { ...AUTOMATION_FAILURE, check: null, inline: true, onDone: onDeleted },
  )
  return (
    <Dialog
      title={`Delete ${name}?`}
      busy={remove.busy}
      error={remove.error}
      action={{ label: 'Delete', busyLabel: 'Deleting…', danger: true, onClick: remove.run }}
      onClose={onClose}
    >
      It stops right away. Forms that come in after this aren’t followed up.
    </Dialog>
  )
}
