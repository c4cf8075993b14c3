/*
 * Keeps website chats in one list for all practices and lets signed-in callers read those of their
 * own. A played visitor starts a session or goes on with a given one, and each action changes that
 * same object, so the routes see it at once. Details left by the visitor become a separate record,
 * tied to the chat by its session id.
 */
import { randomUUID } from 'node:crypto'

import { PLACEHOLDER_EMAILS, type WebChatMessage } from '#shared/messages/webChat.ts'
import { chatVisitors } from '#standin/contacts/people.ts'
import { ok, refuse, type Routes } from '#standin/router.ts'
import { signedIn, timestamp, type World } from '#standin/world.ts'

interface WebChat {
  id: string
  practiceId: string
  visitorName: string | null
  status: 'active' | 'ended'
  createdAt: string
  messages: WebChatMessage[]
}

export const webChats = (world: World) => world.feature<WebChat[]>('webChats', () => [])

/** Plays a visitor of the practice's website, and the assistant that answers. */
export function playVisitor(world: World, practiceId: string, chat?: WebChat) {
  const session = chat ?? {
    id: randomUUID(),
    practiceId,
    visitorName: null,
    status: 'active',
    createdAt: timestamp(world),
    messages: [],
  }
  // A given chat is taken to be in the list already; pushing it again would list it twice.
  if (!chat) webChats(world).push(session)
  const add = (message: Omit<WebChatMessage, 'id' | 'created_at'>) =>
    session.messages.push({ id: randomUUID(), created_at: timestamp(world), ...message })

  return {
    ask(question: string, answer: string, suggestion?: WebChatMessage['suggestion']) {
      add({ role: 'visitor', body: question })
      // The `suggestion` key is left out altogether when there is none.
      add({ role: 'assistant', body: answer, ...(suggestion && { suggestion }) })
    },
    /** Only this reaches the practice as a signal. */
    leaveDetails({ name, phone, email, message }: { name: string; phone?: string; email?: string; message?: string }) {
      // Stands in when the visitor gives no email; null if the list of placeholders is empty.
      const [placeholder = null] = PLACEHOLDER_EMAILS
      const id = randomUUID()
      session.visitorName = name
      const details = {
        visitor_name: name,
        phone: phone ?? null,
        email: email ?? placeholder,
        message: message ?? null,
      }
      // Stored before the signal goes out, under the id that the signal carries, so whoever reacts
      // to it can find the record.
      chatVisitors(world).push({ id, practiceId, session_id: session.id, ...details, created_at: timestamp(world) })
      world.signal({ type: 'envelope:new', content_type: 'website_chat', envelope_id: id }, { practiceId })
    },
    leave() {
      session.status = 'ended'
    },
  }
}

export function webChatRoutes(world: World): Routes {
  const ofPractice = (practiceId: string) => webChats(world).filter((chat) => chat.practiceId === practiceId)

  // `contact_id` stays null until the visitor leaves details. A chat without messages counts its
  // creation as its last activity, which gives the sorting below a text to compare.
  const listed = ({ id, visitorName, status, createdAt, messages }: WebChat) => ({
    session_id: id,
    visitor_name: visitorName,
    status,
    message_count: messages.length,
    contact_id: chatVisitors(world).find((visitor) => visitor.session_id === id)?.id ?? null,
    created_at: createdAt,
    last_activity_at: messages.at(-1)?.created_at ?? createdAt,
  })

  return {
    'GET /practice/chat-sessions': signedIn(world, (_request, { practiceId }) =>
      ok({
        data: ofPractice(practiceId)
          .map(listed)
          .toSorted((one, other) => other.last_activity_at.localeCompare(one.last_activity_at)),
      }),
    ),
    'GET /practice/chat-sessions/:id/messages': signedIn(world, ({ params }, { practiceId }) => {
      // Looks only among the caller's practice, so a session of another practice gets the same 404
      // as an unknown one.
      const chat = ofPractice(practiceId).find(({ id }) => id === params.id)
      return chat ? ok({ data: chat.messages }) : refuse(404, 'SESSION_NOT_FOUND')
    }),
  }
}
