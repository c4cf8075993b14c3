/*
 * Lists the practice's lines as cards and owns the dialogs, tools and wizards opened from them.
 * The cards come from the lines in the props; the server's copy of each line, matched by id, adds
 * members, silence and warnings. Open dialogs are kept as names with line ids, and the line is
 * looked up at each render, so a dialog sees reloaded data. Changes made here end in reload, which
 * refreshes the sources that the cards combine.
 */
import './numbers.css'
import { Button, Tooltip } from 'antd'
import { useEffect, useEffectEvent, useState, type ReactNode } from 'react'

import { NeededBy } from '#renderer/data/needs/NeededBy.tsx'
import { usePracticeUsers } from '#renderer/data/practice/usePracticeUsers.ts'
import { StaleNote } from '#renderer/data/reading/Loaded.tsx'
import { reloadQueries } from '#renderer/data/reading/queryClient.ts'
import { useLiveRefresh } from '#renderer/data/reading/useLiveRefresh.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import type { PageProps } from '#renderer/frame/shell/feature.ts'
import { linePeople } from '#renderer/lineDialogs/people/linePeople.ts'
import { MoveNumberFirst } from '#renderer/lines/details/MoveNumberFirst.tsx'
import { e911LossText } from '#renderer/lines/emergency/e911State.ts'
import { namesOf } from '#renderer/lines/lineWords.ts'
import { isLinePaused, silenceOf } from '#renderer/lines/routing/lineStatus.ts'
import { reloadServerLines, useServerLines } from '#renderer/lines/useServerLines.ts'
import { useWhoIsRung } from '#renderer/lines/useWhoIsRung.ts'
import { BroadcastModal } from '#renderer/numbers/tools/BroadcastModal.tsx'
import { EhrConfigModal } from '#renderer/numbers/tools/EhrConfigModal.tsx'
import { ReminderModal } from '#renderer/numbers/tools/ReminderModal.tsx'
import { ProvisionWizard } from '#renderer/onboarding/provision/ProvisionWizard.tsx'
import { MovedAwaySection } from '#renderer/porting/out/MovedAwaySection.tsx'
import { PortOutNotice } from '#renderer/porting/out/PortOutNotice.tsx'
import { useMovedAway } from '#renderer/porting/out/usePortOuts.ts'
import { SmsStatusDot } from '#renderer/textingRegistration/status/SmsStatusDot.tsx'
import { formatPhone, isTollFreeE164 } from '#shared/clients/phone.ts'
import type { LineRecord, ServerLine } from '#shared/lines/lines.ts'
import { toLinePortOut, toLinePortOutStopped } from '#shared/lines/portOut.ts'
import { isCampaignRetry, wasCampaignSubmitted } from '#shared/lines/textingRegistration.ts'
import { useConfirm } from '#ui/dialogs/useConfirm.ts'
import {
  BellIcon,
  HashArrowIcon,
  MegaphoneIcon,
  PauseIcon,
  PhoneIcon,
  PlayIcon,
  PlusIcon,
  TrashIcon,
} from '#ui/icons/icons.ts'
import { EmptyState } from '#ui/page/EmptyState.tsx'
import { Page } from '#ui/page/Page.tsx'
import { Toolbar } from '#ui/page/Toolbar.tsx'
import type { RowMenuProps } from '#ui/RowMenu.tsx'
import { useNow } from '#ui/useNow.ts'
import { useToast } from '#ui/useToast.ts'

import type { DialogName } from './cardDialog.ts'
import { CardE911 } from './CardE911.tsx'
import { CardSilence } from './CardSilence.tsx'
import { LineCard } from './LineCard.tsx'
import { LINE_DIALOGS, LINE_MENU } from './lineDialogs.tsx'
import { PendingRequests } from './PendingRequests.tsx'
import { useNumberTransfers } from './useNumberTransfers.tsx'
import { useRegistrationCheck } from './useRegistrationCheck.ts'

/**
 * Fifteen seconds between attempts to get the service's data.
 */
const RETRY_MS = 15_000

type Tool = 'broadcast' | 'reminder'

/**
 * Holds the id rather than the line itself, so an open dialog can't hold on to an outdated record.
 */
interface OpenDialog {
  name: DialogName
  lineId: string
}

export function NumbersPage(props: PageProps<'NumbersPage'>) {
  const { admin, practiceName, lines, knownLines, onLinesChanged, onNavigate } = props
  const toast = useToast()
  const confirm = useConfirm()
  const users = usePracticeUsers()
  const all = useServerLines()
  const movedAway = useMovedAway(admin)
  /** The last one lies on top. */
  const [dialogs, setDialogs] = useState<readonly OpenDialog[]>([])
  // Kept apart from the dialogs, since the wizard belongs to no existing line.
  const [provisioning, setProvisioning] = useState(false)
  const [tool, setTool] = useState<Tool | null>(null)

  // Drops an entry of the same name before adding the new one on top, so a name occurs at most
  // once and can serve as the React key below. With settings open, opening registration gives
  // [settings, registration]; opening settings again then gives [registration, settings].
  const open = (name: DialogName, { id }: Pick<LineRecord, 'id'>) =>
    setDialogs((now) => [...now.filter((one) => one.name !== name), { name, lineId: id }])
  // By identity, since a save that outlives its dialog must not close the next one.
  const close = (dialog: OpenDialog | undefined) => setDialogs((now) => now.filter((one) => one !== dialog))
  // Undefined until the server lines have loaded, and also for a line that isn't among them.
  // Callers must handle both.
  const atService = (id: string): ServerLine | undefined => all.data?.find((line) => line.id === id)
  useRegistrationCheck(lines, admin, onLinesChanged)
  const transfers = useNumberTransfers({ admin, lines: knownLines, onLinesChanged })

  async function reload() {
    // The three run side by side, and the promise fulfils when all have. Leaving one out could let
    // a card mix new and old facts about the same line.
    await Promise.all([onLinesChanged(), reloadServerLines(), reloadQueries(['numbers'])])
  }

  // The cards are drawn without these, and then lack their members and whatever is wrong with a line.
  const service = {
    stale: [all, users].some(({ failed, stale }) => failed || stale),
    // Reloads just the two sources that the stale flag is derived from, not the lines in the
    // props.
    reload: async () => void (await Promise.all([all.reload(), users.reload()])),
  }
  // The polling follows the stale flag, which is set while either source has failed or is out of
  // date.
  useLiveRefresh(service.reload, { pollMs: RETRY_MS, focus: false }, service.stale)

  // One instant for the whole list, so that the silence of all cards is judged at the same time.
  const now = useNow().getTime()
  const whoIsRung = useWhoIsRung(lines, now)
  const setStatus = useAction((line: LineRecord, status: string) => window.kivo.lines.setLineStatus(line.id, status), {
    failure: 'Failed to update line status',
    check: reload,
    // Keyed by the line's id, so that changes to two different lines have different keys.
    keyOf: ({ id }) => id,
    // The status that was asked for picks the wording, since the line passed in still holds what
    // was known before the change.
    onDone(_nothing, _line, status) {
      toast.success(status === 'paused' ? 'Line paused' : 'Line resumed')
      void reload()
    },
  })

  async function deactivate(line: LineRecord) {
    // Worked out before the dialog opens, from the server lines known by then; an empty list takes
    // their place until they have loaded. The paragraph below appears only if there is a text.
    const emergency = e911LossText(line, all.data ?? [])
    const done = await confirm({
      title: 'Deactivate Number',
      text: (
        <>
          <p>
            Are you sure you want to deactivate <strong>{formatPhone(line.telnyx_number)}</strong> ({line.display_name}
            )?
          </p>
          <p className="kivo-numbers__warning">
            This will release the phone number. All calls and SMS to this number will stop immediately. This action
            cannot be undone — the number may be reassigned to another customer.
          </p>
          {emergency && <p className="kivo-numbers__warning">{emergency}</p>}
          <NeededBy thing={{ kind: 'line', id: line.id }} />
          <MoveNumberFirst onMoveNumber={() => onNavigate(`/lines/${encodeURIComponent(line.id)}/move`)} />
        </>
      ),
      confirmLabel: 'Deactivate',
      danger: true,
      // Runs while the confirmation is still pending, so the call and the reload both finish
      // before confirm gets its result.
      async run() {
        try {
          await window.kivo.lines.deactivate(line.id)
        } finally {
          // Reloads after a failure too, because a failed call doesn't prove that the number is
          // still there. The error goes on to the confirmation afterwards.
          await reload()
        }
      },
      failureText: 'Failed to deactivate number',
    })
    // Without a confirmed and completed run there is nothing to announce.
    if (!done) return
    toast.success('Number deactivated')
  }

  // Flattens the groups of LINE_MENU into one list, each heading followed by its entries, and adds
  // pausing and deactivating at the end. The caller passes paused as false while the server's copy
  // of the line is unknown, so the menu then offers "Pause Line".
  function menuOf(line: LineRecord, paused: boolean): RowMenuProps['items'] {
    return [
      ...LINE_MENU.flatMap(({ heading, entries }) => [
        { heading },
        ...entries.map(({ dialog: name, label, icon: Icon }) => ({
          label,
          icon: <Icon size={16} />,
          onSelect: () => open(name, line),
        })),
      ]),
      {
        label: paused ? 'Resume Line' : 'Pause Line',
        icon: paused ? <PlayIcon size={16} /> : <PauseIcon size={16} />,
        // Sends the opposite of the state shown, so the label and the action both hang on the same
        // paused flag.
        onSelect: () => setStatus.run(line, paused ? 'active' : 'paused'),
      },
      'divider',
      { label: 'Deactivate', icon: <TrashIcon size={16} />, danger: true, onSelect: () => void deactivate(line) },
    ]
  }

  /** Whatever is left to do about the number's texting; else the line's settings, which tell where it stands. */
  function openStatus(line: LineRecord) {
    const { telnyx_number, campaign_status: status } = line
    // A toll-free number leads to registration whatever its campaign status. Any other number does
    // so if no campaign was submitted or the status calls for a retry; a submitted one with no
    // retry due opens the settings.
    const submits = isTollFreeE164(telnyx_number) || !wasCampaignSubmitted(status) || isCampaignRetry(status)
    open(submits ? 'registration' : 'settings', line)
  }

  // Remembers the last startTexting seen, so that the block below reacts to a change of the flag
  // and not to each render.
  const [started, setStarted] = useState(false)
  // Setting state while rendering makes React render again at once, before the children. The
  // comparison ends that: the second pass finds both equal. When the flag falls back to false,
  // started follows, so a later request works again.
  if (props.startTexting !== started) {
    setStarted(props.startTexting)
    // Takes the first line without texting and collects the rest. With one such line its dialog
    // opens; with two, others holds one and nothing opens.
    const [line, ...others] = lines.filter(({ sms_enabled }) => !sms_enabled)
    // Of several lines, the person chooses which.
    if (props.startTexting && admin && line && others.length === 0) openStatus(line)
  }
  const consumeStart = useEffectEvent(props.onStartConsumed)
  // Reports the request as taken after the render that handled it, since a parent's state must not
  // be changed during rendering. This happens even if no dialog was opened, so the request doesn't
  // linger.
  useEffect(() => {
    if (props.startTexting) consumeStart()
  }, [props.startTexting])

  // The EHR dialog is looked up by itself because its modal stays mounted: it gets a line while
  // this entry exists and null otherwise.
  const ehr = dialogs.find(({ name }) => name === 'ehr')
  // One line with texting enabled is enough to unlock both tools.
  const canText = lines.some(({ sms_enabled }) => sms_enabled)
  // The tooltip explains a disabled button; once texting is possible its title is false and
  // nothing pops up.
  const toolButton = (name: Tool, label: string, icon: ReactNode) => (
    <Tooltip title={!canText && 'SMS campaign must be approved first'}>
      <Button size="small" icon={icon} disabled={!canText} onClick={() => setTool(name)}>
        {label}
      </Button>
    </Tooltip>
  )

  return (
    <Page
      header={
        <Toolbar
          title="Phone Numbers"
          actions={
            admin && (
              <>
                <Button size="small" icon={<HashArrowIcon size={14} />} onClick={transfers.start}>
                  Transfer Existing Number
                </Button>
                <Button type="primary" size="small" icon={<PlusIcon size={14} />} onClick={() => setProvisioning(true)}>
                  Add Number
                </Button>
              </>
            )
          }
        />
      }
    >
      <div className="kivo-numbers__stack">
        <StaleNote from={service} what="lines" />
        <PendingRequests lines={lines} onOpenPhone={(id) => open('phone', { id })} />
        {lines.length === 0 ? (
          <EmptyState
            icon={<PhoneIcon size={22} />}
            title={admin ? 'No phone number yet' : 'You’re not on a line yet'}
            text={
              admin
                ? 'Get a dedicated practice number for calls and SMS.'
                : 'Calls and texts happen on a line. Ask the practice owner or an admin to add you to one.'
            }
            action={
              admin && (
                <div className="kivo-numbers__buttons">
                  <Button type="primary" icon={<PlusIcon size={14} />} onClick={() => setProvisioning(true)}>
                    Get Your First Number
                  </Button>
                  <Button icon={<HashArrowIcon size={14} />} onClick={transfers.start}>
                    Keep your current number
                  </Button>
                </div>
              )
            }
          />
        ) : (
          <ul className="kivo-numbers__cards">
            {lines.map((line) => {
              // May be undefined, in which case the card is drawn without silence, members and the
              // notices that need the server's copy.
              const server = atService(line.id)
              return (
                <LineCard
                  key={line.id}
                  line={line}
                  admin={admin}
                  silence={server ? silenceOf(server, now, whoIsRung(server)) : null}
                  members={server && users.data && linePeople(server.members, users.data).people.length}
                  status={<SmsStatusDot line={line} onClick={admin ? () => openStatus(line) : undefined} />}
                  notice={
                    <>
                      {server && <CardSilence line={server} admin={admin} nameOf={namesOf(users.data)} />}
                      {server && <CardE911 line={server} admin={admin} />}
                      <PortOutNotice
                        number={line.telnyx_number}
                        portOut={toLinePortOut(server?.port_out)}
                        stopped={toLinePortOutStopped(server?.port_out_stopped)}
                        admin={admin}
                        onAnswer={(id) => onNavigate(`/lines/port-out/${encodeURIComponent(id)}`)}
                        onDetails={() => onNavigate(`/lines/${encodeURIComponent(line.id)}/move`)}
                      />
                    </>
                  }
                  menu={menuOf(line, !!server && isLinePaused(server))}
                  onOpen={(name) => open(name, line)}
                />
              )
            })}
          </ul>
        )}
        <MovedAwaySection
          items={movedAway.data ?? []}
          onOpen={({ id }) => onNavigate(`/lines/moved/${encodeURIComponent(id)}`)}
        />
        {admin && lines.length > 0 && (
          <section aria-labelledby="practice-tools">
            <h2 id="practice-tools" className="kivo-text-caption kivo-numbers__label">
              Practice Tools
            </h2>
            <div className="kivo-numbers__buttons">
              {toolButton('broadcast', 'Broadcast', <MegaphoneIcon size={14} />)}
              {toolButton('reminder', 'Reminders', <BellIcon size={14} />)}
            </div>
          </section>
        )}
        {transfers.section}
      </div>

      {dialogs.map((dialog) => {
        // This very object must go to close, which compares by identity; a copy would match
        // nothing and leave the dialog open.
        const { name, lineId } = dialog
        // A line that has left the list, for instance after deactivation, takes its dialog off the
        // screen, although the entry remains in the state.
        const line = lines.find(({ id }) => id === lineId)
        // A name without a component here draws nothing in this loop.
        const LineDialog = LINE_DIALOGS[name]
        return (
          line &&
          LineDialog && (
            <LineDialog
              key={name}
              line={line}
              admin={admin}
              practiceName={practiceName}
              onClose={() => close(dialog)}
              onChanged={() => void reload()}
              onOpen={(next) => open(next, line)}
            />
          )
        )
      })}
      <ProvisionWizard
        open={provisioning}
        onClose={() => setProvisioning(false)}
        onComplete={() => {
          // The wizard closes right away and doesn't wait for the reload, so the new number may
          // appear in the list a moment later.
          setProvisioning(false)
          void reload()
        }}
      />
      {/* These stay mounted, since they keep what was entered. */}
      <EhrConfigModal line={lines.find(({ id }) => id === ehr?.lineId) ?? null} onClose={() => close(ehr)} />
      <BroadcastModal open={tool === 'broadcast'} lines={lines} onClose={() => setTool(null)} />
      <ReminderModal open={tool === 'reminder'} lines={lines} onClose={() => setTool(null)} />
    </Page>
  )
}
