console.log('TAVO LABS');
