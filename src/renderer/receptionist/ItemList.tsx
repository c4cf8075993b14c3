import './itemList.css'
import type { ReactNode } from 'react'

/** What the AI knows or may do: a name, a few words about it, and its menu. */
export const ItemList = ({ children }: { children: ReactNode }) => <ul className="kivo-item-list">{children}</ul>

interface ItemProps {
  mark?: ReactNode
  title: ReactNode
  menu?: ReactNode
  children?: ReactNode
}

export const Item = ({ mark, title, menu, children }: ItemProps) => (
  <li className="kivo-item-list__item">
    {mark}
    <div className="kivo-text-quiet kivo-item-list__words">
      <p className="kivo-item-list__title">{title}</p>
      {children}
    </div>
    {menu}
  </li>
)
