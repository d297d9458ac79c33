export default { Placeholder: () => <p>Nothing here yet.</p> };
