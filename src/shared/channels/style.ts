import { request, type Unbuilt } from './kinds'

export const requests = {
  'set-custom-looks': request<Unbuilt>(),
  'set-style-slots': request<Unbuilt>(),
  'set-own-themes': request<Unbuilt>(),
  'user-fonts': request<Unbuilt>(),
  'add-font-zip': request<Unbuilt>(),
  'remove-user-font': request<Unbuilt>(),
}
