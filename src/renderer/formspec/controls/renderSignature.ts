/*
 * Draws a signature question with a pad to sign on, a box to type the name, or both behind tabs,
 * and always a date box. The drawing, the typed name and the date are parts of one answer under
 * the element's id. Each control writes only its own part through write, which merges it into the
 * answer as it stands at that moment. A missing date may be filled in first, before the boxes take
 * their starting values.
 */
import { nextSignatureValue, readSignature, type SignatureAnswer } from '#renderer/formspec/answers/signatureAnswer.ts'
import { SIGNATURE_COPY } from '#renderer/formspec/formCopy.ts'
import { poweredBy } from '#renderer/formspec/page/branding.ts'
import { button, h, nodeId, type Attributes } from '#renderer/formspec/page/dom.ts'
import { icon } from '#renderer/formspec/page/icons.ts'
import type { RenderContext } from '#renderer/formspec/page/renderContext.ts'
import type { ElementOf } from '#shared/formspec/formSpec.ts'
import { dayOf } from '#shared/time/day.ts'

import { createCanvas } from './createCanvas.ts'

/** Switching keeps what was entered in the other panel. */
function renderTabs(tabs: { label: string; panel: HTMLElement }[], first: number) {
  const buttons = tabs.map(({ label }, index) => button('kivo-signature__tab', () => choose(index), label))
  // The panels are hidden, not removed, so their boxes and ink survive the switch.
  function choose(chosen: number) {
    for (const [index, { panel }] of tabs.entries()) {
      panel.hidden = index !== chosen
      buttons[index]?.classList.toggle('kivo-signature__tab--active', index === chosen)
      buttons[index]?.setAttribute('aria-pressed', String(index === chosen))
    }
  }
  // Sets the first panel and the buttons' state together. It has to follow the creation of the
  // buttons, which choose looks up by index.
  choose(first)
  return h('div', { class: 'kivo-signature__tabs', role: 'group', 'aria-label': SIGNATURE_COPY.how }, ...buttons)
}

export function renderSignature(
  { id, placeholder, signature_config: config = {} }: ElementOf<'signature'>,
  context: RenderContext,
) {
  const mode = config.mode ?? 'draw'
  // Only an explicit false locks the date. The box is then disabled and the browser sends no input
  // from it.
  const dateIsLocked = config.allow_date_edit === false
  const current = () => readSignature(context.values[id])
  // Reads the answer afresh at each write. Building on `start` instead would undo what the other
  // controls have written since.
  const write = (change: Partial<SignatureAnswer>) => context.updateValue(id, nextSignatureValue(current(), change))

  // A locked box always gets a date, or the form could never be sent.
  if (!current().signed_date && (dateIsLocked || config.default_date !== 'none')) {
    // Goes straight into the values, so drawing the question doesn't count as a change by the
    // client. A date already there is kept, and an unlocked box with "none" stays empty.
    context.values[id] = nextSignatureValue(current(), { signed_date: dayOf(Date.now()) })
  }
  // Taken after the date is filled in, so the date box shows it. It serves only as the starting
  // point of the controls.
  const start = current()

  function labelledBox(key: 'typed_name' | 'signed_date', label: string, attributes: Attributes) {
    const box = h('input', { class: 'kivo-input', id: nodeId(key, id), value: start[key], ...attributes })
    box.addEventListener('input', () => write({ [key]: box.value }))
    return h('div', 'kivo-signature__panel', h('label', { class: 'kivo-field__label', for: box.id }, label), box)
  }

  function renderDrawPanel() {
    const label = h(
      'div',
      { class: 'kivo-field__label', id: nodeId('pad', id) },
      config.draw_placeholder || SIGNATURE_COPY.drawLabel,
    )
    const keysHint = h('p', { class: 'kivo-signature__keys', id: nodeId('keys', id) }, SIGNATURE_COPY.arrowKeys)
    const prompt = h(
      'div',
      { class: 'kivo-signature__placeholder', hidden: start.drawn_signature !== '' },
      icon('pen'),
      SIGNATURE_COPY.signHere,
    )
    const pad = createCanvas({
      attributes: { class: 'kivo-signature__canvas', 'aria-labelledby': label.id, 'aria-describedby': keysHint.id },
      color: config.stroke_color || '#1a1a1a',
      width: config.stroke_width || 2,
      drawing: start.drawn_signature,
      onStart: () => (prompt.hidden = true),
      onDrawn: (drawing) => write({ drawn_signature: drawing }),
    })
    // Wiping the pad reports nothing by itself, so the empty drawing has to be written here, or
    // the old signature would stay in the answer.
    function clear() {
      pad.clear()
      prompt.hidden = false
      write({ drawn_signature: '' })
    }
    return h(
      'div',
      'kivo-signature__panel',
      label,
      h('div', 'kivo-signature__canvas-wrap', pad.canvas, prompt, keysHint),
      button('kivo-signature__clear', clear, SIGNATURE_COPY.clear),
    )
  }

  // "draw" gives only the pad and "type" only the name box. Any other mode gives both.
  const drawPanel = mode !== 'type' && renderDrawPanel()
  const typePanel =
    mode !== 'draw' &&
    labelledBox('typed_name', config.name_label || SIGNATURE_COPY.nameLabel, {
      type: 'text',
      placeholder: placeholder || SIGNATURE_COPY.namePlaceholder,
    })
  // Tabs appear only when both panels exist. The name panel opens first if a name is stored and no
  // drawing is. Otherwise the pad does.
  const tabs =
    drawPanel &&
    typePanel &&
    renderTabs(
      [
        { label: SIGNATURE_COPY.drawTab, panel: drawPanel },
        { label: SIGNATURE_COPY.typeTab, panel: typePanel },
      ],
      start.typed_name && !start.drawn_signature ? 1 : 0,
    )
  return h(
    'div',
    'kivo-signature',
    tabs,
    drawPanel,
    typePanel,
    labelledBox('signed_date', config.date_label || SIGNATURE_COPY.dateLabel, { type: 'date', disabled: dateIsLocked }),
    config.statement_text && h('p', 'kivo-field__help', config.statement_text),
    poweredBy('kivo-signature__powered'),
  )
}
