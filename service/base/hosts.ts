/**
 * Whether the service answers under this name. A foreign page can give its own name this machine's address;
 * its requests then arrive under that name and get nothing.
 */
export function answersTo(host: string | undefined, more: string[] = []) {
  const name = URL.parse(`http://${host}`)?.hostname ?? '';
  return /^(localhost|.+\.localhost|127\.[\d.]+|\[::1\])$/.test(name) || more.includes(name);
}
