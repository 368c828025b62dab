import { event, request, type Unbuilt } from './kinds'

export const requests = {
  'get-settings': request<Unbuilt>(),
  'set-layout': request<Unbuilt>(),
  'set-sidebar-visible': request<Unbuilt>(),
  'set-theme': request<Unbuilt>(),
  'set-text-size': request<Unbuilt>(),
}

export const events = {
  theme: event<'system' | 'light' | 'dark'>(),
  'text-size': event<number>(),
}
