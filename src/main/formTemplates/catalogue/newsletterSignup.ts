/*
 * Builds a one-field signup form and then adjusts the finished entry. buildTemplate runs first;
 * the export copies its result and replaces the version, the element order and the success texts,
 * leaving the rest as built.
 */
import { buildTemplate, type CatalogueEntry } from '#main/formTemplates/kit/buildTemplate.ts'

const entry = buildTemplate({
  template_id: 'newsletter-signup',
  template_name: 'Newsletter Signup',
  category: 'Website & Scheduling',
  mode: 'contact',
  best_for: 'A one-line newsletter signup to put on your website.',
  title: 'Keep up with our news',
  description: 'Subscribe to our newsletter for updates, tips and resources.',
  submitLabel: 'Subscribe',
  submittingLabel: 'Subscribing…',
  layout_hints: ['inline_submit'],
  inlineSubmit: true,
  elements: [
    {
      id: 'newsletter',
      type: 'subscribe',
      list_id: '',
      input: 'email',
      label: 'By subscribing, you agree to get emails from {{practice_name}}. You can unsubscribe at any time.',
      placeholder: 'Your email',
      required: true,
      layout: { span: { sm: 12, md: 8, lg: 8 } },
    },
  ],
})

/**
 * Read from the built entry rather than from the literal above, so elements that the builder may
 * add are included.
 */
const { elements, states } = entry.form_spec
const isSignup = ({ type }: { type: string }) => type === 'subscribe'

/**
 * Later keys win, so the overrides must follow the spreads. For example, [subscribe, x] becomes
 * [x, subscribe].
 */
export const newsletterSignup: CatalogueEntry = {
  ...entry,
  version: 3,
  form_spec: {
    ...entry.form_spec,
    // The last element shares its row with the button.
    elements: [...elements.filter((one) => !isSignup(one)), ...elements.filter(isSignup)],
    states: {
      ...states,
      success: {
        ...states.success,
        title: 'You’re subscribed!',
        message: 'Thank you for signing up. We’ll keep you posted.',
      },
    },
  },
}
