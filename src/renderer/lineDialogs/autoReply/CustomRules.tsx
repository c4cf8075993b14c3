/*
 * Edits the custom reply rules in a section that folds open. The list belongs to the caller:
 * adding, changing and deleting each build a new array and pass it to `onChange`, and only whether
 * the section is open is kept here. A rule is known by its position in the list, not by its name.
 */
import { Button, Input, Select, Switch, Tag } from 'antd'

import './autoReply.css'
import { useState } from 'react'

import { Box, Row } from '#renderer/lineDialogs/FormParts.tsx'
import type { CustomRule } from '#shared/lines/lineSettings.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { Hint } from '#ui/Hint.tsx'
import { ChevronDownIcon, ChevronUpIcon, PlusIcon, TrashIcon } from '#ui/icons/icons.ts'

import { ReplyField } from './ReplyField.tsx'

/**
 * Limits adding only. A stored list of 12 would be shown in full and could be edited, with the add
 * button disabled until it is down to 9.
 */
const MAX_RULES = 10
/**
 * RuleCard tests for 'keyword' by its value to show the keyword field, so the two must change
 * together.
 */
const TRIGGERS = [
  { value: 'always', label: 'Always' },
  { value: 'keyword', label: 'Keyword match' },
  { value: 'first_message', label: 'First message' },
]

export function CustomRules({ rules, onChange }: { rules: CustomRule[]; onChange: (rules: CustomRule[]) => void }) {
  // Read once, on mounting: the section starts open if there are rules, and adding or deleting
  // some later doesn't fold it.
  const [open, setOpen] = useState(rules.length > 0)
  // The number comes from the length of the list, so names can repeat: with "Rule 1" and "Rule 2",
  // deleting the first and adding another gives a second "Rule 2". Edits still reach the right
  // one, as they go by index.
  const add = () =>
    onChange([...rules, { name: `Rule ${rules.length + 1}`, enabled: true, message: '', trigger: 'always' }])
  return (
    <>
      <button type="button" className="kivo-auto-reply__rules" aria-expanded={open} onClick={() => setOpen(!open)}>
        Custom Rules
        {rules.length > 0 && <Tag>{rules.length}</Tag>}
        {open ? <ChevronUpIcon size={16} /> : <ChevronDownIcon size={16} />}
      </button>
      {open && (
        <>
          <Hint>Reply based on keywords or triggers. E.g., "hours" → "We're open Mon-Fri 9-5."</Hint>
          {rules.map((rule, index) => (
            <RuleCard
              key={index}
              rule={rule}
              change={(fields) => onChange(rules.with(index, { ...rule, ...fields }))}
              onDelete={() => onChange(rules.toSpliced(index, 1))}
            />
          ))}
          <Button type="dashed" block icon={<PlusIcon size={14} />} disabled={rules.length >= MAX_RULES} onClick={add}>
            Add rule
          </Button>
        </>
      )}
    </>
  )
}

interface RuleCardProps {
  rule: CustomRule
  change: (fields: Partial<CustomRule>) => void
  onDelete: () => void
}

/**
 * Passes up only the fields that changed; the parent merges them into the rule. Keywords stay in
 * the rule when another trigger is chosen, so going back to 'keyword' shows them again.
 */
const RuleCard = ({ rule, change, onDelete }: RuleCardProps) => (
  <Box>
    <Row>
      <Input
        className="kivo-auto-reply__name"
        aria-label="Rule name"
        placeholder="Rule name"
        value={rule.name}
        onChange={({ target }) => change({ name: target.value })}
      />
      <Select
        aria-label="Trigger"
        popupMatchSelectWidth={false}
        options={TRIGGERS}
        value={rule.trigger}
        onChange={(trigger) => change({ trigger })}
      />
      <Switch
        size="small"
        aria-label={`Use ${rule.name}`}
        checked={rule.enabled}
        onChange={(enabled) => change({ enabled })}
      />
      <ActionButton look="icon" aria-label={`Delete ${rule.name}`} onClick={onDelete}>
        <TrashIcon size={16} />
      </ActionButton>
    </Row>
    {rule.trigger === 'keyword' && (
      <Select
        mode="tags"
        aria-label="Keywords"
        placeholder="Type keywords and press Enter..."
        notFoundContent={null}
        suffixIcon={null}
        value={rule.keywords ?? []}
        onChange={(keywords) => change({ keywords })}
      />
    )}
    <ReplyField
      label="Reply message"
      placeholder="Reply message..."
      value={rule.message}
      onChange={(message) => change({ message })}
    />
  </Box>
)
