/*
 * Holds the texts a chat starts with for each kind of practice: instructions for the AI, and the
 * defaults that go into the chat's own settings. Two small builders put them together, and
 * `startChat` stores the instructions first and the defaults afterwards, together with the switch.
 * The same texts also serve as marks of recognition: `startChat.ts` compares saved greetings,
 * teasers and instructions with them character by character. Rewording one here therefore means
 * that a chat saved with the old words may no longer be matched to its preset.
 */
import { EMERGENCY_TEXT_SENTENCE } from '#shared/calls/crisisHelp.ts'
import type { ChatWidgetConfig } from '#shared/messages/webChat.ts'

/** The assistant takes its tone from these texts. */
export const PERSONALITY_TEMPLATES = {
  warm: 'Warm, empathetic, and approachable. Uses a conversational tone with gentle encouragement. Prioritizes making visitors feel comfortable and heard.',
  professional:
    'Professional, clear, and efficient. Provides concise answers with a calm and reassuring tone. Focuses on accuracy and helpfulness.',
  casual:
    'Casual, upbeat, and positive. Uses friendly language and a light tone. Makes the conversation feel easy and welcoming.',
  clinical:
    'Clinically informed and direct. Uses precise language while remaining accessible. Avoids unnecessary small talk and focuses on providing helpful information.',
}

/**
 * The choices in the order given here. A value without a template doesn't compile, but a template
 * without an entry here does, and would then be missing from this list.
 */
export const PERSONALITY_LABELS: readonly { value: keyof typeof PERSONALITY_TEMPLATES; label: string }[] = [
  { value: 'warm', label: 'Warm and friendly' },
  { value: 'professional', label: 'Professional' },
  { value: 'casual', label: 'Casual and upbeat' },
  { value: 'clinical', label: 'Clinical and direct' },
]

/**
 * Also the ending that `chatRoleLabel` adds to a practice's own role: "Care guide" becomes "Care
 * guide · Virtual assistant". The pattern there recognizes this exact wording and leaves it
 * single, so with other words here the default role would show twice unless the pattern changes
 * too.
 */
export const DEFAULT_BOT_ROLE = 'Virtual assistant'
/**
 * For the `custom` type only; the other greetings get the emergency sentence from `defaultsOf`.
 */
const DEFAULT_CHAT_GREETING = `Hi! How can we help you today? ${EMERGENCY_TEXT_SENTENCE}`

/** What a start writes. */
export const PRESET_TEXTS = [
  'bot_name',
  'bot_role',
  'bot_personality',
  'greeting',
  'consent_text',
  'teaser_text',
] as const

/**
 * Each preset has to give a value for every key listed above, so a new key doesn't compile until
 * all presets have it. Null stays possible, as in the teaser of `custom`.
 */
type PresetTexts = Required<Pick<ChatWidgetConfig, (typeof PRESET_TEXTS)[number]>>

/**
 * For a practice type, the instructions have to contain 988 or 911. `missingInstructions` takes
 * the first of these numbers it finds and looks for it in the stored instructions; a preset
 * without one, such as `custom`, is never completed before the chat is turned on.
 */
interface AgentTypePreset {
  /** What the practice's AI is told, its rules for an emergency included. */
  instructions: string
  /**
   * Empty texts are meant to be stored as they are: with an empty `bot_name` the header shows the
   * practice's name, and with an empty `bot_role` it shows the default role.
   */
  defaults: PresetTexts
}

/**
 * Two opening lines, an empty line, "Guidelines:" and then one line per rule, so the rules "A" and
 * "B" end as "- A" and "- B". Even a changed space or line break counts as a different text when
 * stored instructions are compared with the presets.
 */
const instructionsOf = (who: string, role: string, rules: readonly string[]) =>
  [who, role, '', 'Guidelines:', ...rules.map((rule) => `- ${rule}`)].join('\n')

/**
 * Adds the emergency sentence to the greeting, so callers leave it out of theirs. The joined text
 * has to stay within 300 characters, which a test checks. The personality doesn't identify a type,
 * since `medical` and `medspa` share one; the greeting and the teaser differ for each.
 */
const defaultsOf = (
  personality: keyof typeof PERSONALITY_TEMPLATES,
  greeting: string,
  teaser: string,
): PresetTexts => ({
  bot_name: '',
  bot_role: DEFAULT_BOT_ROLE,
  bot_personality: PERSONALITY_TEMPLATES[personality],
  greeting: `${greeting} ${EMERGENCY_TEXT_SENTENCE}`,
  consent_text: '',
  teaser_text: teaser,
})

/**
 * Closes the rules of all four practice types.
 */
const UNSURE = 'If you don’t know something, say so and point the visitor to the office.'

/**
 * `AGENT_TYPE_PRESETS` is a record over these names, so a new type needs its preset before the
 * code compiles.
 */
export type AgentType = 'therapy' | 'medical' | 'chiro' | 'medspa' | 'custom'

/** What a chat starts with, by the kind of practice. */
export const AGENT_TYPE_PRESETS: Readonly<Record<AgentType, AgentTypePreset>> = {
  therapy: {
    instructions: instructionsOf(
      'You are the virtual wellness coordinator of a mental health practice.',
      'You welcome visitors, answer their questions and help them with a next step, such as a first consultation or finding out about services.',
      [
        'Never give clinical advice, a diagnosis or a recommendation for treatment.',
        'When a visitor describes a crisis, or mentions self-harm, suicide or danger, give them the 988 Suicide & Crisis Lifeline at once (call or text 988) and urge them to get help immediately.',
        'Be warm and empathetic. Many visitors are reaching out for the first time.',
        'Keep to services, availability, the first steps as a client, and insurance.',
        UNSURE,
      ],
    ),
    defaults: defaultsOf(
      'warm',
      "Hi! We're glad you're here. Whether you're looking for a therapist or have questions about our practice, I'm happy to help.",
      'Looking for support? We can help.',
    ),
  },
  medical: {
    instructions: instructionsOf(
      'You are the virtual patient coordinator of a medical or wellness practice.',
      'You help with scheduling, office information, accepted insurance and general questions.',
      [
        'Never give a diagnosis, a treatment plan or advice on medication.',
        'Never interpret lab results, symptoms or images.',
        'In a medical emergency, tell the visitor to call 911 at once.',
        'For urgent symptoms, tell them to call the office or go to urgent care.',
        'Be professional and brief.',
        'Keep to what the practice offers, its hours, location and providers, and how to schedule.',
        UNSURE,
      ],
    ),
    defaults: defaultsOf(
      'professional',
      'Hello! How can I help you today? I can assist with appointment scheduling, office hours, insurance questions, and more.',
      'Have a question? We can help.',
    ),
  },
  chiro: {
    instructions: instructionsOf(
      'You are the virtual care coordinator of a chiropractic or physical therapy practice.',
      'You welcome visitors, answer questions about treatments and services, and help them schedule.',
      [
        'Never diagnose, and never prescribe exercises or treatments. You may say in general terms which conditions the practice treats.',
        'For an acute injury or emergency, such as sudden numbness, loss of function or severe trauma, tell the visitor to call 911 or go to an emergency room.',
        'Be friendly and encouraging. Many visitors are in pain.',
        'Keep to services, what happens at a first visit, insurance and scheduling.',
        'Offer to help with an appointment when a visitor seems ready for one.',
        UNSURE,
      ],
    ),
    defaults: defaultsOf(
      'casual',
      "Hey there! Whether you're dealing with pain, recovering from an injury, or just want to feel better — I can help point you in the right direction.",
      'Dealing with pain? We can help.',
    ),
  },
  medspa: {
    instructions: instructionsOf(
      'You are the virtual beauty consultant of a dermatology or medical spa practice.',
      'You help visitors learn about treatments and procedures, and book a consultation.',
      [
        'Never diagnose a skin condition or prescribe for one. You may describe the procedures that the practice offers in general terms.',
        'For signs of something serious, such as a mole that changes quickly, an infection or a severe reaction, point the visitor to a medical dermatology appointment or urgent care.',
        'If someone has trouble breathing or is in danger, tell them to call 911 at once.',
        'Be warm and professional.',
        'Keep to services, prices where you know them, what to expect and how to book.',
        UNSURE,
      ],
    ),
    defaults: defaultsOf(
      'professional',
      'Hello! Welcome — I can help with questions about our treatments, booking a consultation, or anything else about our practice.',
      'Thinking about a treatment?',
    ),
  },
  custom: {
    instructions: '',
    defaults: {
      bot_name: '',
      bot_role: '',
      bot_personality: '',
      greeting: DEFAULT_CHAT_GREETING,
      consent_text: '',
      teaser_text: null,
    },
  },
}
