/*
 * Lists the transfers under way as cards and opens the details dialog for one of them. The open
 * request is kept as an id and looked up in the list on each render, so the dialog follows
 * whatever records the parent passes. A card's main button and the dialog's fix button both lead
 * to onContinue with the request concerned. Changes made in the dialog are passed up through
 * onChanged; the list itself is owned by the parent.
 */
import './portTransfers.css'
import { Button, Steps } from 'antd'
import { useState } from 'react'

import {
  actionableCorrections,
  carrierLabel,
  STAGE_INFO,
  stageSentence,
  TRACK_STEPS,
  type StageInfo,
} from '#renderer/porting/portStages.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import type { PortRecord } from '#shared/lines/porting.ts'
import {
  AlertTriangleIcon,
  CheckCircleIcon,
  ClockIcon,
  MessageIcon,
  XCircleIcon,
  type KivoIcon,
} from '#ui/icons/icons.ts'
import { PhoneDigits } from '#ui/spine/PhoneDigits.tsx'

import { PortDetails } from './PortDetails.tsx'
import { longDateTime, moveDay } from './transferDates.ts'

/**
 * The card's icon follows the tone, not the stage, so stages that share a tone look alike and rely
 * on the label beside the icon.
 */
const TONE_ICONS: Record<StageInfo['tone'], KivoIcon> = {
  neutral: ClockIcon,
  progress: ClockIcon,
  attention: AlertTriangleIcon,
  success: CheckCircleIcon,
  closed: XCircleIcon,
}

export interface PortTransfersProps {
  ports: readonly PortRecord[]
  /** Opens the wizard on a request. */
  onContinue: (port: PortRecord) => void
  onChanged: () => void
}

/** The numbers on their way in, below the lines of the line-only build. */
export function PortTransfers({ ports, onContinue, onChanged }: PortTransfersProps) {
  const [openId, setOpenId] = useState<string | null>(null)
  // Null when nothing is open, and also when the open request has left the list, which closes the
  // dialog.
  const shown = ports.find(({ port_id }) => port_id === openId) ?? null
  // This return has to stay below useState, because hooks must run in the same order on every
  // render. It also takes the dialog away along with the last card.
  if (ports.length === 0) return null
  return (
    <section className="kivo-port-transfers" aria-labelledby="transfers">
      <h2 id="transfers">Transfers</h2>
      {ports.map((port) => (
        <Transfer
          key={port.port_id}
          port={port}
          onContinue={() => onContinue(port)}
          onDetails={() => setOpenId(port.port_id)}
        />
      ))}
      <PortDetails
        port={shown}
        onClose={() => setOpenId(null)}
        onChanged={onChanged}
        onFix={(port) => {
          // The details close first, so the wizard doesn't open on top of them.
          setOpenId(null)
          onContinue(port)
        }}
      />
    </section>
  )
}

/**
 * One card. A draft offers Continue, a request with something the user can correct offers Fix and
 * resend, and Details is there in every stage.
 */
function Transfer({
  port,
  onContinue,
  onDetails,
}: {
  port: PortRecord
  onContinue: () => void
  onDetails: () => void
}) {
  const { stage } = port
  // A negative track means the stage has no place on the progress line, and the steps are left
  // out. A track past the end is held at the last step: with four steps, track 4 would be drawn at
  // index 3.
  const { label, tone, track } = STAGE_INFO[stage]
  const Icon = TONE_ICONS[tone]
  // Being sent back is not enough: without an actionable correction, the wizard would have nothing
  // for the user to change.
  const canFix = stage === 'needs_corrections' && actionableCorrections(port).length > 0
  // An empty display name falls back to the phone number as well, hence || and not ??.
  const name = port.display_name || formatPhone(port.phone_number)
  return (
    <article className="kivo-text-quiet kivo-port-transfers__card" data-tone={tone} aria-label={name}>
      <h3>{name}</h3>
      <p>
        <PhoneDigits>{`${formatPhone(port.phone_number)} · from ${carrierLabel(port)}`}</PhoneDigits>
      </p>
      <p className="kivo-port-transfers__status">
        <Icon size={16} />
        <span>
          {label}. {stageSentence(port, longDateTime)}
        </span>
      </p>
      <div className="kivo-port-transfers__actions">
        {stage === 'draft' && (
          <Button type="primary" onClick={onContinue}>
            Continue
          </Button>
        )}
        {canFix && (
          <Button type="primary" onClick={onContinue}>
            Fix and resend
          </Button>
        )}
        <Button icon={port.last_team_comment_at && <MessageIcon size={14} />} onClick={onDetails}>
          Details
        </Button>
      </div>
      {track >= 0 && (
        <Steps
          size="small"
          current={Math.min(track, TRACK_STEPS.length - 1)}
          status={stage === 'done' ? 'finish' : 'process'}
          items={TRACK_STEPS.map((title, index) => ({ title, content: index === 1 ? moveDay(port.foc_date) : '' }))}
        />
      )}
    </article>
  )
}
