import type { PageProps } from '#renderer/frame/shell/feature.ts'

import { MyFormsList } from './MyFormsList.tsx'

type MyFormsPageProps = Pick<PageProps<'MyFormsPage'>, 'admin' | 'subPath' | 'onNavigate'>

export function MyFormsPage({ admin, onNavigate }: MyFormsPageProps) {
  return <MyFormsList admin={admin} onNavigate={onNavigate} />
}
