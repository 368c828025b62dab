import { event, message, type Unbuilt } from './kinds'

export const messages = {
  'set-dirty': message<Unbuilt>(),
  'close-ready': message<Unbuilt>(),
  'menu-view': message<Unbuilt>(),
  'open-site': message<Unbuilt>(),
}

export const events = {
  menu: event<string>(),
  'flush-and-close': event<void>(),
}
