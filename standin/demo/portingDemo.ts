/*
 * Sets up and plays the outside side of number moves, both transfers into the practice and
 * requests to take a number away. Seeding creates two transfers with clocks set back in time, then
 * advances one and has the other returned. After that, each call for actions reads the world's
 * current records and leaves out an action that has nothing to work on. The transfer actions look
 * their record up again when run, while the move-away actions work with the lists gathered when
 * they were built.
 */
import { formatPhone } from '#shared/clients/phone.ts'
import { HOUR_MS } from '#shared/time/day.ts'
import { moveAwayOn, numbersOf, portOutsOf, requestPortOut } from '#standin/porting/portOuts.ts'
import {
  CORRECTIONS,
  letterText,
  moveOn,
  sendBack,
  setStage,
  startTransfer,
  transfersOf,
  type Transfer,
} from '#standin/porting/transfers.ts'
import { timestamp, type World } from '#standin/world.ts'

import type { Demo, DemoAction, DemoService } from './demo.ts'
import { DAY, DEMO, worldAgo } from './demoPractice.ts'

const { practiceId, owner, colleague } = DEMO

/** A request that was filled in, signed and sent. */
function sentTransfer(world: World, phone_number: string, display_name: string): Transfer {
  // The returned record says whether the number is wireless, and that one flag decides the carrier
  // name, the source and whether a PIN counts as saved. So the transfer has to be started before
  // the rest can be filled in.
  const transfer = startTransfer(world, practiceId, owner, { phone_number, display_name, kind: 'voice' })
  const carrier_name = transfer.wireless ? 'Verizon' : 'Comcast (Xfinity)'
  Object.assign(transfer.details, {
    entity_name: 'Willow Counseling LLC',
    auth_person_name: 'Dana Reyes',
    btn: phone_number,
    service_address: {
      street: '1200 SW Willow St',
      extended: null,
      city: 'Portland',
      state: 'OR',
      postal_code: '97205',
    },
    account_number_set: true,
    account_number_last4: '0042',
    pin_set: transfer.wireless,
    pin_saved_at: transfer.wireless ? timestamp(world) : null,
    other_numbers_stay: false,
  })
  Object.assign(transfer, {
    carrier_name,
    source: transfer.wireless ? 'verizon' : 'other',
    answer_subs: [owner, colleague],
  })
  // The letter's text is made from the transfer itself, which is why the details and the carrier
  // are assigned above. All the times here come from the world passed in, so a set-back world
  // gives a set-back signature.
  transfer.letter = {
    typed_name: 'Dana Reyes',
    signed_at: timestamp(world),
    signed_by_email: 'dana@example.com',
    text: letterText(transfer),
  }
  transfer.bill = { uploaded: true, filename: 'Bill.pdf', uploaded_at: timestamp(world), document_type: 'bill' }
  setStage(world, transfer, 'with_carrier', { submitted_at: timestamp(world), support_key: 'T-58A41C' })
  return transfer
}

/** One number has its move date, and the carrier sent another one back. */
function seed(world: World): void {
  // Worlds are set back by minutes, and DAY is a day in minutes. The inner call runs first: the
  // transfer is sent six days ago, then takes its next step one day ago, so its history reads in
  // order.
  moveOn(worldAgo(world, DAY), sentTransfer(worldAgo(world, 6 * DAY), '+15035550185', 'Billing'))
  const sentBack = sentTransfer(worldAgo(world, 4 * DAY), '+15035550181', 'On call')
  sendBack(worldAgo(world, DAY), sentBack, [CORRECTIONS.pin])
}

/**
 * The value is a number of hours as text, since form fields carry strings; the request turns it
 * into milliseconds.
 */
const ANSWER_IN = { value: '24', label: 'a day' }

export function portingDemo({ world }: DemoService): Demo {
  // A function rather than a list, so each use sees the stages as they are at that moment. A
  // transfer in one of the four named stages can't be picked or found.
  const moving = () =>
    transfersOf(world, practiceId).filter(({ stage }) => !['draft', 'done', 'cancelled', 'expired'].includes(stage))
  const transferField = () => ({
    name: 'port',
    label: 'Number',
    value: moving().map(({ port_id, display_name, stage }) => ({
      value: port_id,
      label: `${display_name} (${stage})`,
    })),
  })
  // Searches the transfers still moving, so one that ended after the form was drawn gives
  // undefined, and the actions answer that it is over.
  const find = (id: string | undefined) => moving().find(({ port_id }) => port_id === id)

  const movingIn = (): DemoAction[] =>
    moving().length === 0
      ? []
      : [
          {
            label: 'The carriers take the next step of a transfer',
            fields: [transferField()],
            run: ({ port }) => {
              const transfer = find(port)
              if (!transfer) return 'That transfer is over.'
              // The message below reads the stage after this call, so it names the step just
              // taken.
              moveOn(world, transfer)
              return `${transfer.display_name} is now: ${transfer.stage}.`
            },
          },
          {
            label: 'The carrier sends a transfer back',
            fields: [
              transferField(),
              {
                name: 'why',
                label: 'Because of',
                value: [
                  { value: 'pin', label: 'the PIN' },
                  { value: 'address,bill', label: 'the address and the bill' },
                  { value: 'team', label: 'nothing the practice can fix' },
                ],
              },
            ],
            run: ({ port, why = '' }) => {
              const transfer = find(port)
              if (!transfer) return 'That transfer is over.'
              // One choice can stand for several corrections: “address,bill” becomes two names,
              // and the entries of CORRECTIONS under those keys are sent, in the order CORRECTIONS
              // lists them. An entry that doesn't match adds an empty list, which flatMap drops.
              const names = why.split(',')
              sendBack(
                world,
                transfer,
                Object.entries(CORRECTIONS).flatMap(([name, correction]) => (names.includes(name) ? correction : [])),
              )
              return 'It shows in Lines as “Needs a fix”.'
            },
          },
        ]

  const movingOut = (): DemoAction[] => {
    const open = portOutsOf(world, practiceId).requests.filter(({ stage }) => stage !== 'moved' && stage !== 'stopped')
    // Numbers in an open request are held back from the next one, so a number can't be asked for
    // twice at once. With two numbers and one of them in an open request, the other is offered
    // alone.
    const taken = open.flatMap(({ numbers }) => numbers.map(({ number }) => number))
    const free = numbersOf(world, practiceId).filter(({ number }) => !taken.includes(number))
    const ask: DemoAction = {
      label: 'Another phone company asks for a number',
      fields: [
        {
          name: 'number',
          label: 'Number',
          value: free.map(({ number, display_name }) => ({
            value: number,
            label: `${display_name}, ${formatPhone(number)}`,
          })),
        },
        { name: 'hours', label: 'Answer within', value: [ANSWER_IN, { value: '2', label: 'two hours' }] },
      ],
      run: ({ number, hours }) => {
        const numbers = free.filter((one) => one.number === number)
        if (numbers.length === 0) return 'That number is gone.'
        // The chosen hours become a time span: “2” gives 2 × HOUR_MS, or 7,200,000 milliseconds.
        requestPortOut(world, practiceId, numbers, Number(hours) * HOUR_MS)
        return 'Owners and admins get a notice.'
      },
    }
    const advance: DemoAction = {
      label: 'The phone network takes the next step of a move away',
      fields: [
        {
          name: 'id',
          label: 'Request',
          value: open.map(({ id, numbers, stage }) => ({ value: id, label: `${numbers[0]?.display_name} (${stage})` })),
        },
      ],
      run: ({ id }) => {
        const request = open.find((one) => one.id === id)
        if (!request) return 'That request is over.'
        moveAwayOn(world, practiceId, request)
        return `The request is now: ${request.stage}.`
      },
    }
    // An action whose select field would have no choices is left out, so this list holds none, one
    // or both.
    return [...(free.length > 0 ? [ask] : []), ...(open.length > 0 ? [advance] : [])]
  }

  return { title: 'Moving numbers', seed: () => seed(world), actions: () => [...movingIn(), ...movingOut()] }
}
