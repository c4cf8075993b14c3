/*
 * Checks the path from a list of steps to a flow that can be saved: the order read from the graph,
 * the detection of branches, the first reason against saving, and the problems of single steps.
 * Small builders make nodes, edges and whole flows, so each case states only what differs from a
 * complete one.
 */
import { expect, test } from 'vitest'

import { saveBlocker, stepProblems } from './flowProblems.ts'
import type { FlowNode } from './flowSpec.ts'
import { buildSpec, cleanSpec, hasBranches, orderedSteps } from './flowSteps.ts'

const node = (id: string, type = 'action.tag', data: Record<string, unknown> = { tag: 'vip' }): FlowNode => ({
  id,
  type,
  position: { x: 0, y: 0 },
  data,
})
/**
 * Each pair is two one-letter ids, source then target: "t1" leads from the trigger to step 1.
 * Longer ids wouldn't work here.
 */
const edges = (...pairs: string[]) =>
  pairs.map((pair, place) => ({ id: `e${place}`, source: pair.charAt(0), target: pair.charAt(1) }))
const trigger = node('t', 'trigger.form_submitted', { form_id: 'f' })
const reply = (data: object) =>
  node('r', 'action.email_autoreply', { subject: 'Thanks', body_template: 'Hello', ...data })
/**
 * Cleans the built flow first, as saveBlocker expects. What is in `more` replaces the defaults,
 * such as the name or the form.
 */
const specOf = (steps: FlowNode[], more: object = {}) =>
  cleanSpec(buildSpec({ flowId: 'a', practiceId: 'p', name: 'New', formId: 'f', steps, enabled: true, ...more }))

test.each([
  { why: 'edges decide, not the stored order', nodes: ['3', 't', '1', '2'], pairs: ['t1', '12', '23'], order: '123' },
  { why: 'unreached steps come last', nodes: ['9', '8', 't', '1'], pairs: ['t1'], order: '198' },
  {
    why: 'a cycle ends, and a missing node is ignored',
    nodes: ['t', '1', '2'],
    pairs: ['t1', '12', '21', '2x'],
    order: '12',
  },
  { why: 'a missing trigger leaves the steps that nothing leads to', nodes: ['2', '1'], pairs: ['12'], order: '12' },
])('orderedSteps: $why', ({ nodes, pairs, order }) => {
  // The id "t" stands for the shared trigger, which orderedSteps leaves out of its result. With
  // nodes 9, 8, t, 1 and the edge t1, the walk gives t and 1, then 9 and 8 in stored order: "198".
  const graph = { nodes: nodes.map((id) => (id === 't' ? trigger : node(id))), edges: edges(...pairs) }
  const ids = orderedSteps(graph).map(({ id }) => id)
  expect(ids.join('')).toBe(order)
})

test('only several next steps make a branch', () => {
  const nodes = [trigger, node('1'), node('2')]
  // Two equal edges count as one next step, and "tx" is ignored because no node is called x.
  expect(hasBranches({ nodes, edges: edges('t1', 't1', 'tx', '12') })).toBe(false)
  expect(hasBranches({ nodes, edges: edges('t1', 't2') })).toBe(true)
})

test.each([
  { why: 'an address with an accent can be saved', steps: [reply({ reply_to: 'josé@example.com' })], says: null },
  { why: 'an emptied reply address is none', steps: [reply({ reply_to: '', from_name: ' ' })], says: null },
  {
    why: 'no names in a subject',
    steps: [node('1'), reply({ subject: 'Hi { First_Name }' })],
    says: 'Finish step 2 to save.',
  },
  {
    why: 'a wait that the format refuses',
    steps: [node('1', 'action.delay', {})],
    says: 'Something in a step isn’t filled in.',
  },
  {
    why: 'an unknown step is shown, not saved',
    steps: [node('1', 'action.later')],
    says: 'Something in a step isn’t filled in.',
  },
  {
    why: 'a team email without the message that no field shows',
    steps: [node('1', 'action.email_notify', { to: ['a@b.co'], subject: 'New' })],
    says: null,
  },
  { why: 'two steps with one id', steps: [node('1'), node('1')], says: 'Two steps are the same. Remove one of them.' },
  { why: 'the name comes first', steps: [], name: '  ', formId: null, says: 'Give it a name.' },
])('saveBlocker: $why', ({ steps, says, why: _why, ...more }) => expect(saveBlocker(specOf(steps, more))).toBe(says))

// The first case has 21 addresses, one of them malformed: the malformed one is reported before the
// limit of twenty. The last shows that spaces around an address and capitals in its scheme are
// accepted.
test.each([
  {
    type: 'action.email_notify',
    data: { to: [...Array(20).fill('a@b.co'), 'a'] },
    gives: { to: 'One of these isn’t an email address.', subject: 'Add a subject.' },
  },
  {
    type: 'action.webhook_notify',
    data: { url: 'http://a.example' },
    gives: { url: 'Use a full address that starts with https://' },
  },
  { type: 'action.webhook_notify', data: { url: ' HTTPS://a.example/x ' }, gives: {} },
])('stepProblems: $type $gives', ({ type, data, gives }) => expect(stepProblems(node('1', type, data))).toEqual(gives))
